import type { CSSProperties, ReactNode } from 'react';
import type { ItemKind } from '#shared/seating/kinds';
import { type Block, type Cell, captionOf, covers, isForSitting, roomSize } from '#shared/seating/room';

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

/** Of the free square at each end of a row of seats: more room for the names, and there is still an aisle. */
const SPREAD = 1 / 3;

/** Where a seat lies, side by side with its neighbours. */
export function seatAreas(layout: Layout & { items: readonly Fixture[] }) {
  const { cols } = roomSize(layout);
  const fixtures = (layout.items as readonly Fixture[]).filter(({ kind }) => !isForSitting(kind));
  return ({ col, row }: Cell): CSSProperties => {
    const isSeat = (at: number) => layout.seats.some((seat) => seat.row === row && seat.col === at);
    const isFree = (at: number) =>
      at >= 0 && at < cols && !fixtures.some((fixture) => covers(fixture, { col: at, row }));
    let [first, last] = [col, col];
    while (isSeat(first - 1)) first -= 1;
    while (isSeat(last + 1)) last += 1;
    const [before, after] = [first - 1, last + 1].map((at) => (isFree(at) ? SPREAD : 0)) as [number, number];
    const seats = last - first + 1;
    const width = (seats + before + after) / seats;
    const start = first - before + (col - first) * width;
    const percent = (cells: number) => `${(100 * cells).toFixed(1)}%`;
    return {
      ...areaOf({ col, row }),
      marginInline: `${percent(start - col)} ${percent(col + 1 - start - width)}`,
    };
  };
}

interface Fixture extends Block {
  id: string;
  kind: ItemKind;
  label: string | null;
}

/** What nobody sits at. Seats stand for their desks and tables. */
export function RoomFixtures({ items }: { items: readonly Fixture[] }) {
  return items
    .filter(({ kind }) => !isForSitting(kind))
    .map((item) => (
      <div className="fixture" key={item.id} style={areaOf(item)}>
        {captionOf(item)}
      </div>
    ));
}

/** Tells a style how wide the longest word of a name is, in letters' heights, so that it fits where it stands. */
export const widestWord = (name: string) =>
  ({ '--widest': Math.max(...name.split(/[\s-]/).map(widthOf)).toFixed(2) }) as CSSProperties;

/** A name as large as its seat allows. */
export function NameOnSeat({ children: name }: { children: string }) {
  return (
    <span className="name-on-seat" style={widestWord(name)}>
      {name}
    </span>
  );
}

const widthOf = (word: string) =>
  [...word].reduce((sum, letter) => sum + (WIDTHS.find(([letters]) => letters.test(letter))?.[1] ?? 0.55), 0);
const WIDTHS: [letters: RegExp, width: number][] = [
  [/[mwMW]/, 0.86],
  [/[fijlrtI.’']/, 0.34],
  [/[A-Z]|[^ -~]/, 0.64],
];
