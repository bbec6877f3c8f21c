import { IPC } from '#shared/ipc/channels';
import type { ChartHistoryEntry } from '#shared/seating/replies';
import { EmptyState } from '../common/empty-state';
import { type ListColumn, ListTable } from '../common/list-table';
import { useLoad } from '../common/load';
import { Notice } from '../common/notice';

const COLUMNS: ListColumn<ChartHistoryEntry>[] = [
  ['In force', ({ fromDate, untilDate }) => `${fromDate} → ${untilDate ?? 'now'}`],
  ['Chart', ({ name }) => name ?? '—'],
  ['Layout', ({ layoutName }) => layoutName],
  ['Seated', ({ seated }) => seated, 'figure'],
];

export function SeatingHistory({ sectionId }: { sectionId: string }) {
  const { data, error } = useLoad(IPC.seatingCharts, { sectionId, limit: 40 });
  return (
    <>
      {error && <Notice kind="error">{error}</Notice>}
      {data?.charts.length === 0 && (
        <EmptyState
          kind="allClear"
          message="No chart has been applied yet."
          detail="Apply a chart and this shows who is sitting where, on the date you are looking at."
        />
      )}
      {data && data.charts.length > 0 && (
        <section className="card history">
          <ListTable label="Charts so far" columns={COLUMNS} rows={data.charts} keyOf={({ id }) => id} />
        </section>
      )}
    </>
  );
}
