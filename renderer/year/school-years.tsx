import { useState } from 'react';
import { IPC } from '#shared/ipc/channels';
import type { Reply } from '#shared/ipc/contract';
import type { SchoolYear } from '#shared/year/replies';
import { toShape, validateYearDates } from '#shared/year-rules';
import { ReasonedButton } from '../common/buttons';
import { invokeMain } from '../common/client';
import { Consequence } from '../common/consequence';
import { EntryForm } from '../common/entry-form';
import { FIELD, focusLater } from '../common/focus';
import { useOpenRows } from '../common/open-rows';
import { type Press, useOwnPress } from '../common/press';
import { RecordRow } from '../common/record-row';
import { addYearRefusal, changedDate, yearCorrected } from './sentences';
import { EMPTY_SPAN, SpanFields } from './span-fields';

export function SchoolYears({ years, actions }: { years: SchoolYear[]; actions: Press }) {
  const { press, answerFor, busy } = actions;
  const correcting = useOpenRows<SchoolYear>();

  const remove = ({ id, label }: SchoolYear) =>
    press(`remove ${id}`, async () => {
      await invokeMain(IPC.yearVoid, { yearId: id, reason: 'Removed from Year & classes' });
      return `${label} was removed. Its record stays, so anything already printed still makes sense.`;
    });

  return (
    <section className="card">
      <h2>School years</h2>
      {years.length === 0 && <p>No school year yet. Add one to get started.</p>}
      <ul className="rows">
        {years.map((year) => (
          <RecordRow
            key={year.id}
            about={
              <>
                <b>{year.label}</b>
                <p className="hint">
                  {year.start_date} → {year.end_date} · {year.status}
                </p>
              </>
            }
            instead={
              correcting.has(year) && (
                <CorrectYear stored={year} onClose={() => correcting.close(year)} actions={actions} />
              )
            }
          >
            <button type="button" className="btn in-row" onClick={() => correcting.open(year)}>
              Correct this year…
            </button>
            <ReasonedButton
              className="btn in-row"
              reason={null}
              busy={busy(`remove ${year.id}`)}
              afterPress={answerFor(`remove ${year.id}`)}
              onClick={() => remove(year)}
            >
              Remove year
            </ReasonedButton>
          </RecordRow>
        ))}
      </ul>
    </section>
  );
}

interface CorrectYearProps {
  stored: SchoolYear;
  onClose: () => void;
  actions: Press;
}

function CorrectYear({ stored, onClose, actions }: CorrectYearProps) {
  const { press, answerFor, busy } = useOwnPress(actions);
  const [year, setYear] = useState(() => toShape(stored));
  const wrong = validateYearDates(year.startDate, year.endDate);
  const fields = `year-${stored.id}-`;
  const save = async () => {
    const saved = await press('save', async () =>
      yearCorrected(await invokeMain(IPC.yearUpdate, { yearId: stored.id, ...year })),
    );
    if (saved) onClose();
  };
  return (
    <EntryForm
      inCard
      title={`Correct ${year.label}`}
      refusal={wrong ? { sentence: wrong, focus: `${fields}${changedDate(year, toShape(stored))}` } : null}
      confirm="Save the year"
      busy={busy('save')}
      afterPress={answerFor('save')}
      onSubmit={save}
      opened={{ startAt: `${fields}label`, leave: 'Leave the year unchanged', onLeave: onClose }}
    >
      <SpanFields prefix={fields} nameLabel="Label" value={year} onChange={setYear} />
      <Consequence
        changes={[
          'All scores and records stay in this year, whatever its dates are. To begin the next school year, remove this one and add another.',
        ]}
      />
      <p className="hint">
        The grading periods below move with the year, until you have changed one yourself or one that has
        assignments is over. From then on they stay, and you will be told to check them.
      </p>
    </EntryForm>
  );
}

export function RemovedYears({ years }: { years: Reply<'year:list'>['removed'] }) {
  return (
    <section className="card">
      <h2>Removed school years</h2>
      <p className="hint">
        A removed year keeps its record, so a document that already names it still makes sense. Nothing new
        goes into one.
      </p>
      <ul className="rows">
        {years.map((year) => (
          <RecordRow
            key={year.id}
            about={
              <>
                <b>{year.label}</b>
                <p className="hint">
                  {year.start_date} → {year.end_date} · {year.void_reason || 'removed'}
                </p>
              </>
            }
          />
        ))}
      </ul>
    </section>
  );
}

export function AddYear({ active, actions }: { active: SchoolYear | null; actions: Press }) {
  const { press, answerFor, busy } = actions;
  const [year, setYear] = useState(EMPTY_SPAN);
  const add = () => {
    const leadOn = focusLater();
    return press('add year', async () => {
      await invokeMain(IPC.yearCreate, year);
      setYear(EMPTY_SPAN);
      // The teacher has to add a class next.
      leadOn(FIELD.className);
    });
  };
  return (
    <EntryForm
      title="Add a school year"
      refusal={addYearRefusal(active, year)}
      waitsForPress={active !== null}
      confirm="Add school year"
      quiet={active !== null}
      busy={busy('add year')}
      afterPress={answerFor('add year')}
      onSubmit={add}
    >
      {active && (
        <p className="hint">
          Orvane keeps one school year in progress at a time, and right now that is <b>{active.label}</b>.
          Correct its dates above if they are wrong, or remove it first.
        </p>
      )}
      <SpanFields
        prefix="y"
        nameLabel="Label"
        hint="Example: 2026–2027. Write it the way your district does — 2026-27 and SY26-27 are fine too."
        value={year}
        onChange={setYear}
        readOnly={active !== null}
      />
      <p className="hint">
        Four quarters are created by default. You can change them later — they are listed under “Grading
        periods” below, where each one can be corrected, removed, or added to.
      </p>
    </EntryForm>
  );
}
