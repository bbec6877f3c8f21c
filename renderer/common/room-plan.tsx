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

/**
 * A classroom seen from above, on screen and on paper. It is a grid, with the front of the room at the top. Each screen or
 * paper adds its own styles.
 */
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

/** Returns the style that puts a thing on its squares of the room. */
export const areaOf = ({ col, row, width = 1, height = 1 }: Cell & Partial<Block>): CSSProperties => ({
  gridArea: `${row + 1} / ${col + 1} / span ${height} / span ${width}`,
});

/**
 * Things on exactly the same squares are shown side by side, so that none is hidden. Returns how many things share them
 * (`among`), and the position of this one (`place`).
 */
export function shareOf<T extends Cell & Partial<Block>>(things: readonly T[], thing: T) {
  const there = things.filter(
    ({ col, row, width, height }) =>
      col === thing.col && row === thing.row && width === thing.width && height === thing.height,
  );
  return { place: there.indexOf(thing), among: there.length };
}

/** Like `areaOf`, but things on exactly the same squares are put side by side. */
export function areaAmong<T extends Cell & Partial<Block>>(things: readonly T[], thing: T): CSSProperties {
  const { place, among } = shareOf(things, thing);
  const percent = (shares: number) => `${(100 * shares) / among}%`;
  return { ...areaOf(thing), marginInline: `${percent(place)} ${percent(among - 1 - place)}` };
}

/**
 * If the square at the end of a row is free, the seats grow into this part of it. So names get more room, and there is still
 * an aisle.
 */
const SPREAD = 1 / 3;

/** Returns a function that gives each seat its style. Neighboring seats share the width of their row evenly. */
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
      // The width of the seat in squares. Styles use it to fit the name.
      '--squares': width.toFixed(3),
    } as CSSProperties;
  };
}

interface Fixture extends Block {
  id: string;
  kind: ItemKind;
  label: string | null;
}

/** Shows the furniture at which nobody sits. Desks and tables are left out, because their seats stand for them. */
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
 * Returns `--fit`, the largest font size at which a name fits into the width `--wide` and the height `--high`, if a line is
 * as high as its font size. The name is broken into as many lines as that needs.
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

/** Returns how many lines the words need if a line can be this wide. */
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

/** Estimates the width of a text in em. */
const widthOf = (text: string) =>
  [...text].reduce((sum, letter) => sum + (WIDTHS.find(([letters]) => letters.test(letter))?.[1] ?? 0.55), 0);
const WIDTHS: [letters: RegExp, width: number][] = [
  [/[mwMW]/, 0.86],
  [/[fijlrtI.’' ]/, 0.34],
  [/[A-Z]|[^ -~]/, 0.64],
];
