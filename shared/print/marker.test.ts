import { expect, it } from 'vitest';
import { PRINT_WINDOW_TITLE, parseRenderMarker, renderMarker } from './marker';

it('reads back what it wrote, and nothing else', () => {
  expect(parseRenderMarker(renderMarker(12))).toEqual({ pagesNotMade: 12 });
  const others = ['tarnlet-print:rendered:', 'tarnlet-print:rendered:-1', 'tarnlet-print:rendered:1.5', null];
  for (const title of [PRINT_WINDOW_TITLE, ...others]) expect(parseRenderMarker(title)).toBeUndefined();
  for (const count of [-1, 1.5]) expect(() => renderMarker(count)).toThrow('non-negative integer');
});
