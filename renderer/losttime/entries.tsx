import { useState } from 'react';
import type { LostTimeCategory, LostTimeEntry } from '#shared/losttime/replies';
import { formatMinutes, UNCATEGORISED } from '#shared/losttime/totals';
import { EmptyState } from '../common/empty-state';
import { useKeepUnsavedRows } from '../common/keep-unsaved-rows';
import { RecordRow } from '../common/record-row';
import { CorrectEntry, VoidEntry } from './entry-forms';

interface LostTimeEntriesProps {
  /** Undefined if the range is not valid, and until the first answer has arrived. */
  entries: readonly LostTimeEntry[] | undefined;
  /** Whether `entries` are still those of the class or range chosen before. */
  behind: boolean;
  /** Includes retired categories. */
  categories: readonly LostTimeCategory[];
  /** As the teacher typed it: either end may be empty. */
  range: { from: string; to: string };
  isWholeYear: boolean;
  onWiden: () => void;
  reload: () => Promise<unknown>;
}

export function LostTimeEntries(props: LostTimeEntriesProps) {
  const { entries, behind, categories, range, isWholeYear, onWiden, reload } = props;
  const { rows, list } = useKeepUnsavedRows(entries ?? []);
  return (
    <section className="card" hidden={!entries} inert={behind}>
      {entries?.length === 0 && (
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
      )}
      <ul className="rows" ref={list}>
        {rows.map((entry) => (
          <EntryRow key={entry.id} {...{ entry, categories, reload }} />
        ))}
      </ul>
    </section>
  );
}

interface EntryRowProps extends Pick<LostTimeEntriesProps, 'categories' | 'reload'> {
  entry: LostTimeEntry;
}

function EntryRow({ entry, categories, reload }: EntryRowProps) {
  const [open, setOpen] = useState<'correction' | 'removal' | null>(null);
  const length = formatMinutes(entry.minutes);
  const what = `the ${length} on ${entry.date}`;
  const about = <About {...entry} />;
  const form = { entry, what, reload, onClose: () => setOpen(null) };
  return (
    <RecordRow
      about={about}
      instead={
        open && (
          <>
            <div className="record-line">
              <div>{about}</div>
              <span>{length}</span>
            </div>
            {open === 'correction' ? (
              <CorrectEntry {...form} categories={categories} />
            ) : (
              <VoidEntry {...form} />
            )}
          </>
        )
      }
    >
      <span>{length}</span>
      <button
        type="button"
        className="btn in-row"
        aria-label={`Edit ${what}…`}
        onClick={() => setOpen('correction')}
      >
        Edit…
      </button>
      <button
        type="button"
        className="btn in-row"
        aria-label={`Void ${what}…`}
        onClick={() => setOpen('removal')}
      >
        Void…
      </button>
    </RecordRow>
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
