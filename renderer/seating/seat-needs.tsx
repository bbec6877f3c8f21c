import { useState } from 'react';
import { IPC } from '#shared/ipc/channels';
import type { Payload } from '#shared/ipc/contract';
import type { NeedKind } from '#shared/seating/kinds';
import type { SeatingSuggestion } from '#shared/support/replies';
import { ReasonedButton } from '../common/buttons';
import { invokeMain } from '../common/client';
import { omitEmpty, useDraft } from '../common/draft';
import { EntryForm } from '../common/entry-form';
import { CHOOSE, ChoiceField, TextField } from '../common/fields';
import { limitsOf } from '../common/limits';
import { useKeepPreviousData, useLoad } from '../common/load';
import { Notice } from '../common/notice';
import { usePress } from '../common/press';
import { RecordRow } from '../common/record-row';
import { useSteadyOrder } from '../common/steady-order';
import { StudentChoice } from '../common/student-choice';
import type { ClassInRoom } from './view';

const SEAT_NEED_KINDS: { value: NeedKind; label: string }[] = [
  { value: 'needs-front', label: 'Near the front' },
  { value: 'needs-aisle', label: 'On an aisle' },
  { value: 'needs-door', label: 'Near the door' },
];
const labelOf = (kind: NeedKind) => SEAT_NEED_KINDS.find(({ value }) => value === kind)?.label;

const EMPTY = { student: '', kind: '' as NeedKind | '', note: '' };
const LONGEST_NOTE = 500;

const keyOf = ({ accommodationId, kind }: SeatingSuggestion) => `${accommodationId} ${kind}`;

/** Lists what individual children need of their seat, such as one near the front. */
export function SeatNeeds({ sectionId, date, roster, nameOf }: ClassInRoom) {
  const loaded = useLoad(IPC.seatingNeeds, { sectionId });
  const { data, error, reload } = loaded;
  const known = useSteadyOrder(useKeepPreviousData(loaded)?.needs);
  const needs = known ?? [];
  const { press, answerFor, busy } = usePress(reload);
  const { draft, field, emptied } = useDraft('sn', EMPTY, sectionId);
  const { kind, note } = draft;
  // Ignores a chosen child who is no longer in the list of students.
  const student = nameOf(draft.student) ? draft.student : '';

  const studentIds = roster.map(({ id }) => id);
  // These are only suggestions, so an error is not shown.
  const offered = useLoad(IPC.supportSeatingSuggestions, studentIds.length > 0 ? { studentIds, date } : null);
  const [putAside, setPutAside] = useState<readonly string[]>([]);
  const suggestions = (offered.data?.suggestions ?? []).filter(
    (each) =>
      !putAside.includes(keyOf(each)) &&
      !needs.some((need) => need.studentId === each.studentId && need.kind === each.kind),
  );

  const set = (where: string, need: Omit<Payload<'seating:set-need'>, 'sectionId'>) =>
    press(where, () => invokeMain(IPC.seatingSetNeed, { sectionId, ...need }));
  const add = () => (kind ? set('add', { studentId: student, kind, ...omitEmpty({ note }) }) : undefined);
  const refusal = () => {
    if (!student) return { sentence: 'Choose the child this is about.', focus: field('student').id };
    if (!kind)
      return {
        sentence: 'Say what they need — the solver treats each kind differently.',
        focus: field('kind').id,
      };
    return null;
  };

  return (
    <>
      {error && <Notice kind="error">{error}</Notice>}
      {!known && <div className="awaited" />}
      <section className="card">
        <p className="hint">
          Auto-arrange honours these; a chart that breaks one is flagged. Keep-apart and keep-together pairs
          are on the Groups screen — the same pairs hold there and here, so they are recorded once.
        </p>
        {known?.length === 0 && <p inert={!data}>No seating needs recorded.</p>}
        <ul className="rows wordy" inert={!data}>
          {needs.map((need) => {
            const name = nameOf(need.studentId) ?? need.studentName;
            return (
              <RecordRow
                key={need.id}
                about={
                  <>
                    <span className="tag">{labelOf(need.kind) ?? need.kind}</span> {name}
                    {need.note && <span className="hint"> · {need.note}</span>}
                  </>
                }
              >
                <ReasonedButton
                  className="btn in-row"
                  aria-label={`Remove “${labelOf(need.kind)}” for ${name}`}
                  reason={null}
                  busy={busy(need.id)}
                  afterPress={answerFor(need.id)}
                  onClick={() => press(need.id, () => invokeMain(IPC.seatingRemoveNeed, { needId: need.id }))}
                >
                  Remove
                </ReasonedButton>
              </RecordRow>
            );
          })}
        </ul>
        <EntryForm
          inCard
          refusal={refusal()}
          waitsForPress
          confirm="Add need"
          busy={busy('add')}
          afterPress={answerFor('add')}
          onSubmit={add}
          next={emptied()}
        >
          <div className="field-row">
            <StudentChoice students={roster} {...field('student')} />
            <ChoiceField label="Needs" choose={CHOOSE} options={SEAT_NEED_KINDS} {...field('kind')} />
            <TextField
              className="long"
              label="Why (private)"
              {...field('note')}
              {...limitsOf(IPC.seatingSetNeed, 'note')}
            />
          </div>
        </EntryForm>
      </section>
      {suggestions.length > 0 && (
        <section className="card">
          <h2>From support plans</h2>
          <p className="hint">
            These are read from seating accommodations. Nothing is added until you say so — the app never
            moves a desk on a phrase it thinks it recognises.
          </p>
          <ul className="rows wordy">
            {suggestions.map((each) => {
              const { studentId, because } = each;
              const about = `“${labelOf(each.kind)}” for ${nameOf(studentId) ?? each.name}`;
              return (
                <RecordRow
                  key={keyOf(each)}
                  about={
                    <>
                      <span className="tag">{labelOf(each.kind)}</span> {nameOf(studentId) ?? each.name} — “
                      {because}”
                    </>
                  }
                >
                  <ReasonedButton
                    className="btn in-row"
                    aria-label={`Add this need: ${about}`}
                    reason={null}
                    busy={busy(keyOf(each))}
                    afterPress={answerFor(keyOf(each))}
                    onClick={() =>
                      set(keyOf(each), {
                        ...{ studentId, kind: each.kind },
                        note: `From an accommodation: ${because}`.slice(0, LONGEST_NOTE),
                      })
                    }
                  >
                    Add this need
                  </ReasonedButton>
                  <button
                    type="button"
                    className="btn in-row"
                    aria-label={`Not now: ${about}`}
                    onClick={() => setPutAside([...putAside, keyOf(each)])}
                  >
                    Not now
                  </button>
                </RecordRow>
              );
            })}
          </ul>
        </section>
      )}
    </>
  );
}
