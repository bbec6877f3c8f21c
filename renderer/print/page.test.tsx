import { renderToStaticMarkup } from 'react-dom/server';
import { expect, it } from 'vitest';
import { PageNotMade } from './page-not-made';
import { TEMPLATES } from './templates';

it.each([...TEMPLATES])('draws %s before its data has come', (_, Document) => {
  expect(renderToStaticMarkup(<Document payload={{}} params={{}} />)).toContain('sheet-letter');
});

it.each([
  ['Report card', 'Report card · document code x · 2026-10-05', 'drawing the Report card and stopped'],
  [' ', 'this document · document code x · 2026-10-05', 'drawing this document and stopped'],
])('names “%s” on the sheet that stands in for it', (title, meta, sentence) => {
  const html = renderToStaticMarkup(<PageNotMade title={title} templateId="x" printedOn="2026-10-05" />);
  const sheet = html.replace(/<[^>]+>/g, '');
  expect(sheet).toContain(meta);
  expect(sheet).toContain(sentence);
});
