import type { CSSProperties, ReactNode } from 'react';
import type { ItemKind } from '#shared/seating/kinds';
import {
  type Block,
  type Cell,
  captionOf,
  covers,
  isForSitting,
  largeFirst,
  roomSize,
} from '#shared/seating/room';

type Layout = Parameters<typeof roomSize>[0];

/** One room, on the screen and on paper: a grid whose top is the front. Each place adds how it looks there. */
export function Room({
  layout,
  className = '',
  children,
}: {
  layout: Layout;
  className?: string;
  children: ReactNode;
}) {
  const { cols, rows } = roomSize(layout);
  return (
    <div className={`room ${className}`} style={{ '--cols': cols, '--rows': rows } as CSSProperties}>
      {children}
    </div>
  );
}

/** Where something lies in its room. */
export const areaOf = ({ col, row, width = 1, height = 1 }: Cell & Partial<Block>): CSSProperties => ({
  gridArea: `${row + 1} / ${col + 1} / span ${height} / span ${width}`,
});

/** What stands on exactly the same squares lies there side by side: nothing and nobody may be out of sight. */
export function shareOf<T extends Cell & Partial<Block>>(things: readonly T[], thing: T) {
  const there = things.filter(
    ({ col, row, width, height }) =>
      col === thing.col && row === thing.row && width === thing.width && height === thing.height,
  );
  return { place: there.indexOf(thing), among: there.length };
}

/** Where a thing lies among others that can stand on the same squares. */
export function areaAmong<T extends Cell & Partial<Block>>(things: readonly T[], thing: T): CSSProperties {
  const { place, among } = shareOf(things, thing);
  const percent = (shares: number) => `${(100 * shares) / among}%`;
  return { ...areaOf(thing), marginInline: `${percent(place)} ${percent(among - 1 - place)}` };
}

/** Of the free square at each end of a row of seats: more room for the names, and there is still an aisle. */
const SPREAD = 1 / 3;

/** Where a seat lies, side by side with its neighbours. */
export function seatAreas(layout: Layout & { items: readonly Fixture[] }) {
  const { cols } = roomSize(layout);
  const fixtures = (layout.items as readonly Fixture[]).filter(({ kind }) => !isForSitting(kind));
  return (seat: Cell): CSSProperties => {
    const { col, row } = seat;
    const isSeat = (at: number) => layout.seats.some((seat) => seat.row === row && seat.col === at);
    const isFree = (at: number) =>
      at >= 0 && at < cols && !fixtures.some((fixture) => covers(fixture, { col: at, row }));
    let [first, last] = [col, col];
    while (isSeat(first - 1)) first -= 1;
    while (isSeat(last + 1)) last += 1;
    const [before, after] = [first - 1, last + 1].map((at) => (isFree(at) ? SPREAD : 0)) as [number, number];
    const squares = last - first + 1;
    const { place, among } = shareOf(layout.seats, seat);
    const width = (squares + before + after) / squares / among;
    const start = first - before + ((col - first) * among + place) * width;
    const percent = (cells: number) => `${(100 * cells).toFixed(1)}%`;
    return {
      ...areaOf({ col, row }),
      marginInline: `${percent(start - col)} ${percent(col + 1 - start - width)}`,
      // How wide it is, for the name on it.
      '--squares': width.toFixed(3),
    } as CSSProperties;
  };
}

interface Fixture extends Block {
  id: string;
  kind: ItemKind;
  label: string | null;
}

/** What nobody sits at. Seats stand for their desks and tables. */
export function RoomFixtures({ items }: { items: readonly Fixture[] }) {
  return largeFirst(items)
    .filter(({ kind }) => !isForSitting(kind))
    .map((item) => (
      <div className="fixture" key={item.id} style={areaAmong(items, item)}>
        {captionOf(item)}
      </div>
    ));
}

/**
 * For a style: the size at which a name fits into `--wide` and `--high`, the height of one line, on as few or as many
 * lines as make it largest.
 */
export function fitting(name: string): CSSProperties {
  const words = name.split(/\s+|(?<=-)/);
  const widths = words.flatMap((_, from) =>
    words.slice(from).map((_, more) => widthOf(words.slice(from, from + more + 1).join(' '))),
  );
  const widest = Math.max(...words.map(widthOf));
  const sizes = widths
    .filter((width) => width >= widest)
    .map((width) => `min(var(--wide) / ${width.toFixed(2)}, var(--high) / ${linesOf(words, width)})`);
  return { '--fit': `max(${[...new Set(sizes)].join()})` } as CSSProperties;
}

/** How many lines the words take where one can be so wide. */
function linesOf(words: string[], width: number): number {
  const lines: string[] = [];
  for (const word of words) {
    const longer = [...lines.slice(-1), word].join(' ');
    if (lines.length > 0 && widthOf(longer) <= width) lines.splice(-1, 1, longer);
    else lines.push(word);
  }
  return lines.length;
}

/** A name as large as its seat allows. */
export function NameOnSeat({ children: name }: { children: string }) {
  return (
    <span className="name-on-seat" style={fitting(name)}>
      {name}
    </span>
  );
}

/** In letters' heights. */
const widthOf = (text: string) =>
  [...text].reduce((sum, letter) => sum + (WIDTHS.find(([letters]) => letters.test(letter))?.[1] ?? 0.55), 0);
const WIDTHS: [letters: RegExp, width: number][] = [
  [/[mwMW]/, 0.86],
  [/[fijlrtI.’' ]/, 0.34],
  [/[A-Z]|[^ -~]/, 0.64],
];
