import { readFileSync } from 'node:fs';
import { expect, it } from 'vitest';

const css = readFileSync(new URL('tokens.css', import.meta.url), 'utf8');
/** The light and the dark value of every color that has both, by name. */
const colors = new Map(
  [...css.matchAll(/--([\w-]+): light-dark\((#\w{6}), (#\w{6})\)/g)].map(([, name = '', ...both]) => [
    name,
    both,
  ]),
);

function luminance(hex: string): number {
  const [red = 0, green = 0, blue = 0] = [1, 3, 5]
    .map((at) => Number.parseInt(hex.slice(at, at + 2), 16) / 255)
    .map((part) => (part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4));
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

function contrast(one = '', other = ''): number {
  const [dark = 0, light = 0] = [luminance(one), luminance(other)].sort((a, b) => a - b);
  return (light + 0.05) / (dark + 0.05);
}

const PAGE = ['ground', 'surface', 'well', 'raised'];
const TINTS = ['accent-tint', 'warn-tint', 'danger-tint', 'good-tint'];
const [TEXT, SHAPE] = [4.5, 3];

it.each([
  [TEXT, ['ink', 'ink-soft', 'accent-ink'], [...PAGE, ...TINTS]],
  [TEXT, ['danger', 'warn', 'good'], [...PAGE, 'accent-tint']],
  [TEXT, ['danger'], ['danger-tint']],
  [TEXT, ['warn'], ['warn-tint']],
  [TEXT, ['good'], ['good-tint']],
  [TEXT, ['on-accent'], ['accent', 'accent-press']],
  [TEXT, ['on-danger'], ['danger']],
  [TEXT, ['on-count'], ['count']],
  [SHAPE, ['line-control', 'focus', 'accent-line'], ['ground', 'surface', 'raised']],
  [SHAPE, ['focus'], ['well', 'accent-tint', 'warn-tint', 'danger-tint']],
])('has a contrast of %d for %j on %j in both palettes', (least, inks, surfaces) => {
  const poor = inks.flatMap((ink) =>
    surfaces.flatMap((surface) =>
      [0, 1]
        .filter((palette) => !(contrast(colors.get(ink)?.[palette], colors.get(surface)?.[palette]) >= least))
        .map((palette) => `${ink} on ${surface}, ${palette === 0 ? 'light' : 'dark'}`),
    ),
  );
  expect(poor).toEqual([]);
});

it('keeps the sidebar readable, which is dark in both', () => {
  const on = (ink: string) =>
    (colors.get('board') ?? []).map((board) => contrast(colors.get(ink)?.[1], board));
  for (const ink of ['ink', 'ink-soft']) expect(Math.min(...on(ink))).toBeGreaterThanOrEqual(TEXT);
  for (const line of ['focus', 'line-control', 'accent-line'])
    expect(Math.min(...on(line))).toBeGreaterThanOrEqual(SHAPE);
});
