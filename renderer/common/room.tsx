import type { CSSProperties, ReactNode } from 'react';
import type { ItemKind } from '#shared/seating/kinds';
import { type Block, type Cell, captionOf, isForSitting, roomSize } from '#shared/seating/room';

/** One room, on the screen and on paper: a grid whose top is the front. Each place adds how it looks there. */
export function Room({
  layout,
  className = '',
  children,
}: {
  layout: Parameters<typeof roomSize>[0];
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

/** A name as large as its seat allows. The style reads how wide its longest word is, in letters' heights. */
export function NameOnSeat({ children: name }: { children: string }) {
  const widest = Math.max(...name.split(/[\s-]/).map(widthOf));
  return (
    <span className="name-on-seat" style={{ '--widest': widest.toFixed(2) } as CSSProperties}>
      {name}
    </span>
  );
}

const widthOf = (word: string) =>
  [...word].reduce((sum, letter) => sum + (WIDTHS.find(([letters]) => letters.test(letter))?.[1] ?? 0.55), 0);
const WIDTHS: [letters: RegExp, width: number][] = [
  [/[mwMW]/, 0.86],
  [/[fijlrtI.’']/, 0.34],
  [/\p{Lu}/u, 0.62],
];
