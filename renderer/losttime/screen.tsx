import './losttime.css';
import { useState } from 'react';
import { IPC } from '#shared/ipc/channels';
import type { Reply } from '#shared/ipc/contract';
import { rangeFault } from '#shared/losttime/limits';
import { type Grain, monthStart } from '#shared/losttime/totals';
import { weekStart } from '#shared/week';
import { type SchoolClass, ScreenWithoutYear, useYearAndClass } from '../common/classes';
import { ChoiceField, DateField } from '../common/fields';
import { useLastGoodData, useLoad } from '../common/load';
import { useMinute } from '../common/minute';
import { Notice, StatusLine, useMessageFor } from '../common/notice';
import { usePress } from '../common/press';
import { useSteadyOrder } from '../common/steady-order';
import { TabPanels, Tabs } from '../common/tabs';
import { LostTimeCategories } from './categories';
import { LostTimeEntries } from './entries';
import { LogTime } from './log-time';
import { LostTimeReport } from './report';
import { LostTimeVoided } from './voided';

const TABS = [
  { key: 'log', label: 'Log time' },
  { key: 'report', label: 'Report' },
  { key: 'entries', label: 'Entries' },
  { key: 'categories', label: 'Categories' },
] as const;

type Year = NonNullable<Reply<'year:list'>['active']>;

/** On this screen the teacher logs teaching time that a whole class lost, reads the totals, and corrects entries. */
export function LostTime() {
  const where = useYearAndClass();
  if (!where.year) return <ScreenWithoutYear name="Lost time" from={where} />;
  return <LostTimeOfYear year={where.year} classes={where.classes} />;
}

function LostTimeOfYear({ year, classes }: { year: Year; classes: readonly SchoolClass[] }) {
  const { today } = useMinute();
  const [sectionId, setSectionId] = useState('');
  const [typed, setTyped] = useState({ from: year.start_date, to: year.end_date });
  const [grain, setGrain] = useState<Grain>('week');
  const [tab, setTab] = useState<(typeof TABS)[number]['key']>('log');
  const [message, setMessage] = useMessageFor(`${sectionId} ${tab}`);

  // Without a first date, the range begins with the school year. Without a last one, it ends today.
  const from = typed.from || year.start_date;
  const to = typed.to || today;
  const fault = rangeFault(from, to);
  const place = { yearId: year.id, ...(sectionId && { sectionId }) };
  const range = fault ? null : { ...place, from, to };
  const summary = useLoad(IPC.lostTimeSummary, range && { ...range, grain });
  const entries = useLoad(IPC.lostTimeEntries, range);
  const voided = useLoad(IPC.lostTimeVoided, range);
  const categories = useLoad(IPC.lostTimeCategories, { includeRetired: true });
  const lists = [summary, entries, voided, categories];
  const error = lists.map((list) => list.error).find(Boolean);
  const reload = () => Promise.all(lists.map((list) => list.reload()));

  const show = (first: string, last: string, by: Grain) => {
    setTyped({ from: first, to: last });
    setGrain(by);
  };
  const showYear = () => show(year.start_date, year.end_date, 'month');

  const logging = usePress(reload);
  const totals = useLastGoodData(summary)?.summary;
  const vocabulary = useSteadyOrder(useLastGoodData(categories)?.categories) ?? [];
  const shown = {
    log: (
      <LogTime
        {...place}
        categories={vocabulary.filter(({ active }) => active)}
        logging={logging}
        onMessage={setMessage}
      />
    ),
    report: totals && range && (
      <LostTimeReport
        totals={totals}
        behind={!summary.data}
        paper={{ ...range, grain }}
        onGrain={setGrain}
        busy={logging.busy()}
        onDelivered={setMessage}
      />
    ),
    entries: (
      <>
        <LostTimeEntries
          entries={useLastGoodData(entries)?.entries}
          behind={!entries.data}
          categories={vocabulary}
          range={typed}
          isWholeYear={typed.from === year.start_date && typed.to === year.end_date}
          onWiden={showYear}
          reload={reload}
        />
        <LostTimeVoided entries={useLastGoodData(voided)?.entries ?? []} />
      </>
    ),
    categories: <LostTimeCategories categories={vocabulary} reload={reload} />,
  };

  return (
    <>
      <header className="screen-head">
        <h1>Lost time</h1>
        <ChoiceField
          id="lost-time-class"
          label="Class"
          inline
          choose="All classes"
          value={sectionId}
          options={classes.map(({ id, name }) => ({ value: id, label: name }))}
          onChange={setSectionId}
        />
        <DateField
          id="lost-time-from"
          label="From"
          inline
          value={typed.from}
          onChange={(date) => setTyped({ ...typed, from: date })}
        />
        <DateField
          id="lost-time-to"
          label="To"
          inline
          value={typed.to}
          onChange={(date) => setTyped({ ...typed, to: date })}
        />
      </header>
      <div className="stack">
        <p className="hint">
          Whole-class instructional time only. An individual child leaving for a service is a pull-out, and
          lives on the Pull-outs screen.
        </p>
        {fault && <Notice kind="warn">{fault}</Notice>}
        {error && <Notice kind="error">{error}</Notice>}
        <StatusLine sentence={message} />
        <div className="tab-row">
          <Tabs label="Lost time" tabs={TABS} chosen={tab} onChoose={setTab} />
          <div className="toolbar">
            <button type="button" className="btn" onClick={() => show(weekStart(today), today, 'week')}>
              This week
            </button>
            <button type="button" className="btn" onClick={() => show(monthStart(today), today, 'week')}>
              This month
            </button>
            <button type="button" className="btn" onClick={showYear}>
              This year
            </button>
          </div>
        </div>
        <TabPanels tabs={TABS} chosen={tab} shown={shown} />
      </div>
    </>
  );
}
