import { type FieldGroup, matrixRow } from './matrix';

/**
 * Builds CSV exports. Every column declares which kind of data it contains (its field group). If the matrix in `matrix.ts`
 * does not grant that group to the export, the column is left out. So no data can leak into a file.
 */

interface CsvExporter {
  templateId: string;
  owningModule: string;
  producedBy: string;
}

export const CSV_EXPORTERS: readonly CsvExporter[] = [
  { templateId: 'csv-gradebook', owningModule: 'M3', producedBy: 'exportGradebookCsv' },
  { templateId: 'csv-attendance', owningModule: 'M2', producedBy: 'exportAttendanceCsv' },
];

export interface CsvColumn<Row> {
  group: FieldGroup;
  header: string;
  value: (row: Row) => string;
}

export class ExporterNotDeclared extends Error {
  constructor(exportId: string) {
    super(
      `CSV exporter "${exportId}" is not declared in CSV_EXPORTERS, so it has no matrix row to enforce against. ` +
        'Every export path must be declared and must have exactly one row (src/shared/export/csv).',
    );
    this.name = 'ExporterNotDeclared';
  }
}

const LINE_BREAK = '\r\n';

export function buildEnforcedCsv<Row>(
  exportId: string,
  columns: readonly CsvColumn<Row>[],
  rows: readonly Row[],
): { csv: string; dropped: string[] } {
  const granted = matrixRow(exportId)?.groups;
  if (!granted || !CSV_EXPORTERS.some((exporter) => exporter.templateId === exportId)) {
    throw new ExporterNotDeclared(exportId);
  }
  const allowed = columns.filter((column) => granted.includes(column.group));
  const dropped = columns.filter((column) => !allowed.includes(column)).map((column) => column.header);
  if (allowed.length === 0) return { csv: '', dropped };

  const lines = [
    allowed.map((column) => csvCell(column.header)),
    ...rows.map((row) => allowed.map((column) => csvCell(column.value(row)))),
  ];
  return { csv: lines.map((cells) => cells.join(',')).join(LINE_BREAK), dropped };
}

const RUNS_AS_FORMULA = /^[=+\-@\t\r\n]/;
const PLAIN_NUMBER = /^[+-]?\d+(\.\d+)?$/;

/**
 * Puts an apostrophe before a text that a spreadsheet would run as a formula: names and ids come from pasted lists. Line
 * breaks become spaces, so that each row stays on one line.
 */
export function csvCell(text: string): string {
  const safe = RUNS_AS_FORMULA.test(text) && !PLAIN_NUMBER.test(text) ? `'${text}` : text;
  const line = safe.replace(/\r\n|\r|\n/g, ' ');
  return /[",]/.test(line) ? `"${line.replaceAll('"', '""')}"` : line;
}

/** Counts the rows without the header. */
export const csvRowCount = (csv: string): number =>
  Math.max(0, csv.split(LINE_BREAK).filter((line) => line !== '').length - 1);

/** The reply of each channel that previews or saves an export. */
export interface CsvReply {
  /** The exported text. Null unless a preview was requested. */
  csv: string | null;
  rows: number;
  savedTo: string | null;
  cancelled: boolean;
}
