import { expect, it } from 'vitest';
import { seatAreas } from './room-plan';

it('draws seats that share a square side by side', () => {
  const seats = [1, 1, 2, 6].map((col) => ({ col, row: 0 }));
  const areaOf = seatAreas({ gridCols: 8, gridRows: 1, items: [], seats });
  const edges = seats.map((seat) => {
    const [before = 0, after = 0] = `${areaOf(seat).marginInline}`.split('% ').map(Number.parseFloat);
    return [seat.col + before / 100, seat.col + 1 - after / 100].map((edge) => edge.toFixed(1));
  });
  expect(edges).toEqual([
    ['0.7', '1.3'],
    ['1.3', '2.0'],
    ['2.0', '3.3'],
    ['5.7', '7.3'],
  ]);
});
