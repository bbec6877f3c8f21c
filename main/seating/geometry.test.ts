import { expect, it } from 'vitest';
import type { ItemKind } from '#shared/seating/kinds';
import { frontRowLimit, seatFacts, seatsForItem } from './geometry';

const item = (kind: ItemKind, col: number, row: number, width = 1) => ({
  ...{ id: `${kind}${col}`, kind, col, row, width, height: 1, label: null, rotation: 0 as const, sort: 0 },
});

it.each<[string, Parameters<typeof seatsForItem>, [number, number][]]>([
  [
    'side by side',
    [item('table', 2, 1, 4)],
    [
      [2, 1],
      [3, 1],
      [4, 1],
      [5, 1],
    ],
  ],
  [
    'behind one another once the width is full',
    [item('table', 2, 1, 2)],
    [
      [2, 1],
      [3, 1],
      [2, 2],
      [3, 2],
    ],
  ],
  [
    'as many as it was given',
    [item('desk', 0, 0), 2],
    [
      [0, 0],
      [0, 1],
    ],
  ],
  ['none at a door', [item('door', 0, 0)], []],
])('seats of an item: %s', (_, given, cells) => {
  expect(seatsForItem(...given).map(({ col, row }) => [col, row])).toEqual(cells);
});

it('counts only rows with seats for the front third', () => {
  const limit = (...rows: number[]) =>
    frontRowLimit({ seats: rows.map((row) => ({ id: '', itemId: '', col: 0, row })) });
  expect([limit(), limit(4), limit(0, 1, 2), limit(3, 2, 0, 1), limit(0, 2, 4, 6, 8)]).toEqual([
    0, 4, 0, 1, 2,
  ]);
});

it('knows aisles, doors and neighbours', () => {
  const onOneSquare = [item('desk', 6, 6), { ...item('desk', 6, 6), id: 'pushed under it' }];
  const items = [item('table', 1, 5, 4), item('desk', 5, 5), ...onOneSquare, item('door', 0, 8, 3)];
  const seats = items.flatMap((each) =>
    seatsForItem(each).map(({ seatIndex, col, row }) => ({
      id: `${each.id}.${seatIndex}`,
      itemId: each.id,
      col,
      row,
    })),
  );
  const facts = [...seatFacts({ gridCols: 16, gridRows: 12, items, seats }).values()];
  expect(
    facts.map(({ id, isAisle, isNearDoor, neighbours }) => [id, isAisle, isNearDoor, neighbours.length]),
  ).toEqual([
    ['table1.0', true, true, 3],
    ['table1.1', false, false, 3],
    ['table1.2', false, false, 3],
    ['table1.3', false, false, 4],
    ['desk5.0', true, false, 1],
    ['desk6.0', true, false, 1],
    ['pushed under it.0', true, false, 1],
  ]);
});
