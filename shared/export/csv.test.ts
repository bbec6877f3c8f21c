/*
 * Checks how a single cell is escaped, which columns an export may carry, and that an undeclared
 * export is refused.
 */
import { expect, it } from 'vitest';
import { buildEnforcedCsv, type CsvColumn, csvCell, csvRowCount, ExporterNotDeclared } from './csv';

// The two cells with a leading minus show the boundary: -12.50 is a plain number and stays as it
// is, while -1+2 would run as a formula and gets an apostrophe.
it.each([
  ['Ana', 'Ana'],
  ['Alvarez, Ana "Annie"', '"Alvarez, Ana ""Annie"""'],
  ['one\r\ntwo\nthree', 'one two three'],
  ['=HYPERLINK("http://x")', `"'=HYPERLINK(""http://x"")"`],
  ['@home', "'@home"],
  ['\t=1+1', "'\t=1+1"],
  ['-12.50', '-12.50'],
  ['-1+2', "'-1+2"],
  ['', ''],
])('%j is written as %j', (text, cell) => {
  expect(csvCell(text)).toBe(cell);
});

const columns: CsvColumn<string[]>[] = [
  { group: 'ID-GN', header: 'Goes by', value: ([name = '']) => name },
  { group: 'GRD', header: 'Score', value: ([, score = '']) => score },
];

it('writes only the columns that the export may carry', () => {
  const rows = [
    ['Ana', '9'],
    ['Ben', ''],
  ];
  expect(buildEnforcedCsv('csv-gradebook', columns, rows).csv).toBe('Goes by,Score\r\nAna,9\r\nBen,');
  expect(buildEnforcedCsv('csv-attendance', columns, rows)).toEqual({
    csv: 'Goes by\r\nAna\r\nBen',
    dropped: ['Score'],
  });
  // With no column left, the result is empty text rather than one blank line for each row.
  expect(buildEnforcedCsv('csv-attendance', columns.slice(1), rows).csv).toBe('');
  expect(csvRowCount(buildEnforcedCsv('csv-gradebook', columns, []).csv)).toBe(0);
});

it('refuses an export that nobody declared', () => {
  // There are no rows here, so the refusal cannot depend on the data.
  expect(() => buildEnforcedCsv('report-card', columns, [])).toThrow(ExporterNotDeclared);
  expect(() => buildEnforcedCsv('csv-new', columns, [])).toThrow('CSV exporter "csv-new" is not declared');
});
