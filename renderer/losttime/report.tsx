import { countEntries, formatMinutes, type Grain, type LostTimeTotals } from '#shared/losttime/totals';
import { BarRows } from '../common/bars';
import { ReasonLineToolbar } from '../common/buttons';
import { Chips } from '../common/chips';
import { DocumentExit } from '../common/document-exit';
import { type ListColumn, ListTable } from '../common/list-table';
import type { DocumentParams } from '../common/print-or-save';

const GRAINS = [
  { value: 'week', label: 'By week' },
  { value: 'month', label: 'By month' },
] as const;

const CATEGORIES: ListColumn<LostTimeTotals['categories'][number]>[] = [
  ['Category', ({ categoryName }) => categoryName],
  ['Time', ({ minutes }) => formatMinutes(minutes), 'figure'],
  ['Share', ({ percent }) => `${percent}%`, 'figure'],
  ['Entries', ({ entries }) => entries, 'figure'],
];

interface LostTimeReportProps {
  totals: LostTimeTotals;
  /** Whether `totals` are still those of the class or range chosen before. */
  behind: boolean;
  /** The parameters of the printed summary. */
  paper: DocumentParams & { grain: Grain };
  onGrain: (grain: Grain) => void;
  busy: boolean;
  onDelivered: (sentence: string) => void;
}

/** The report that a teacher shows her principal. */
export function LostTimeReport({ totals, behind, paper, onGrain, busy, onDelivered }: LostTimeReportProps) {
  return (
    <>
      <div className="paper-row">
        <ReasonLineToolbar className="toolbar exits">
          <Chips label="The report" chips={GRAINS} chosen={paper.grain} onPress={onGrain} />
          <DocumentExit
            what="the admin summary"
            templateId="lost-time-summary"
            params={paper}
            busy={busy}
            onDelivered={onDelivered}
          />
        </ReasonLineToolbar>
      </div>
      <div className="stack" inert={behind}>
        {totals.totalEntries === 0 ? (
          <p>
            Nothing recorded in this range. That is what the record says — it does not establish that no time
            was lost.
          </p>
        ) : (
          <Totals {...totals} />
        )}
      </div>
    </>
  );
}

function Totals({ grain, totalMinutes, totalEntries, buckets, categories, notableDays }: LostTimeTotals) {
  const [most] = categories;
  return (
    <>
      <p className="headline">
        <b>{formatMinutes(totalMinutes)}</b> over {countEntries(totalEntries)}
        {most && ` · ${most.percent}% to ${most.categoryName.toLowerCase()}`}
      </p>
      <div className="report">
        <section className="card">
          <h2>By {grain}</h2>
          <BarRows
            label={`Lost time by ${grain}`}
            rows={buckets.map(({ key, minutes }) => ({
              key,
              value: minutes,
              figure: minutes === 0 ? '—' : formatMinutes(minutes),
            }))}
          />
        </section>
        <div className="stack">
          <section className="card">
            <h2>By category</h2>
            <ListTable
              label="By category"
              columns={CATEGORIES}
              rows={categories}
              keyOf={({ categoryId }) => categoryId ?? ''}
            />
          </section>
          {notableDays.length > 0 && (
            <section className="card">
              <h2>Notable days</h2>
              <ul className="rows">
                {notableDays.map(({ date, minutes, categories }) => (
                  <li key={date}>
                    <div>
                      <b>{date}</b>
                      <p className="hint">{categories.join(', ')}</p>
                    </div>
                    <span>{formatMinutes(minutes)}</span>
                  </li>
                ))}
              </ul>
            </section>
          )}
        </div>
      </div>
    </>
  );
}
