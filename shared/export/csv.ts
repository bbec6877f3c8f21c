import { type FieldGroup, matrixRow } from './matrix';

/**
 * A column is where a field group could leak into a CSV, so every export declares the group of each of its columns,
 * and only those that the matrix grants are written.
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
 * Names and ids come from pasted lists. What a spreadsheet would run as a formula gets an apostrophe in front, and
 * a line break becomes a blank, so that one row stays one line.
 */
export function csvCell(text: string): string {
  const safe = RUNS_AS_FORMULA.test(text) && !PLAIN_NUMBER.test(text) ? `'${text}` : text;
  const line = safe.replace(/\r\n|\r|\n/g, ' ');
  return /[",]/.test(line) ? `"${line.replaceAll('"', '""')}"` : line;
}

/** The data lines of a CSV. */
export const csvRowCount = (csv: string): number =>
  Math.max(0, csv.split(LINE_BREAK).filter((line) => line !== '').length - 1);

/** What a channel answers that previews or saves an export. */
export interface CsvReply {
  /** The text, for a preview only. */
  csv: string | null;
  rows: number;
  savedTo: string | null;
  cancelled: boolean;
}
