import type { ParsedTable, summarize } from '../../shared/roster/csv-import';

/** Why a pasted list cannot be added as it stands: the first thing to put right. */
export function importRefusal({
  raggedRows,
  blocked,
  importable,
}: Pick<ReturnType<typeof summarize>, 'raggedRows' | 'blocked' | 'importable'>): string | null {
  const ragged = raggedRows.length;
  if (ragged > 0)
    return `${ragged === 1 ? '1 row has' : `${ragged} rows have`} a different number of columns from the header. Fix them in the box above — an import lands whole or not at all.`;
  if (blocked === 1)
    return '1 row cannot be added as it stands. Sort it out above; nothing is added until every row can be.';
  if (blocked > 1)
    return `${blocked} rows cannot be added as they stand. Sort them out above; nothing is added until every row can be.`;
  return importable === 0
    ? 'Nothing here would be added. Paste a list above, or tick the rows you want.'
    : null;
}

export function raggedRowsSentence(rows: ParsedTable['raggedRows']): string {
  const lines = rows.map(({ line }) => line).join(', ');
  return `${rows.length} row(s) have a different number of columns than the header (line${rows.length > 1 ? 's' : ''} ${lines}). Fix the file and paste it again — Orvane will not guess which columns shifted.`;
}
