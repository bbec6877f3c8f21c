import { useState } from 'react';
import type { LostTimeCategory, LostTimeEntry } from '#shared/losttime/replies';
import { formatMinutes, UNCATEGORISED } from '#shared/losttime/totals';
import { closing } from '../common/closing';
import { EmptyState } from '../common/empty-state';
import { RecordRow } from '../common/record-row';
import { CorrectEntry, VoidEntry } from './entry-forms';

interface LostTimeEntriesProps {
  entries: readonly LostTimeEntry[];
  /** Retired ones as well. */
  categories: readonly LostTimeCategory[];
  /** As it was typed; either end may be empty. */
  range: { from: string; to: string };
  isWholeYear: boolean;
  onWiden: () => void;
  reload: () => Promise<unknown>;
}

export function LostTimeEntries(props: LostTimeEntriesProps) {
  const { entries, categories, range, isWholeYear, onWiden, reload } = props;
  const [open, setOpen] = useState<{ id: string; form: 'correct' | 'void' } | null>(null);

  if (entries.length === 0)
    return (
      <section className="card">
        <EmptyState
          kind="filtered"
          message="No entries in this range."
          excludedBy={`Showing ${range.from || 'the start of the year'} to ${range.to || 'today'}.`}
          onClear={{
            label: 'Widen to the whole year',
            reason: isWholeYear ? 'This is the whole year. Time is filed under “Log time”.' : null,
            waitsForPress: true,
            onClick: onWiden,
          }}
        />
      </section>
    );
  return (
    <section className="card">
      <ul className="rows">
        {entries.map((entry) => {
          const opened = open?.id === entry.id ? open.form : null;
          const toggle = (form: 'correct' | 'void') => () =>
            setOpen(opened === form ? null : { id: entry.id, form });
          const what = `the ${formatMinutes(entry.minutes)} on ${entry.date}`;
          const form = { entry, onClose: () => setOpen(closing(open)), reload };
          return (
            <RecordRow
              key={entry.id}
              about={<About {...entry} />}
              below={
                (opened === 'correct' && <CorrectEntry {...form} categories={categories} />) ||
                (opened === 'void' && <VoidEntry {...form} />)
              }
            >
              <span>{formatMinutes(entry.minutes)}</span>
              <button
                type="button"
                className="btn in-row"
                aria-label={`Edit ${what}…`}
                onClick={toggle('correct')}
              >
                Edit…
              </button>
              <button
                type="button"
                className="btn in-row"
                aria-label={`Void ${what}…`}
                onClick={toggle('void')}
              >
                Void…
              </button>
            </RecordRow>
          );
        })}
      </ul>
    </section>
  );
}

const clock = (stored: string) => stored.slice(11, 16);

function About({ date, categoryName, source, startedAt, endedAt, note }: LostTimeEntry) {
  return (
    <>
      <b>{date}</b> · <bdi>{categoryName || UNCATEGORISED}</bdi>
      {source === 'live' && endedAt && ` · ${clock(startedAt)}–${clock(endedAt)}`}{' '}
      {source === 'entered' && <span className="tag">entered</span>}
      {note && <p className="hint">{note}</p>}
    </>
  );
}
