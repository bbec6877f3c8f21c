import { type ReactNode, useState } from 'react';
import { IPC } from '#shared/ipc/channels';
import { displayNames, goesBy } from '#shared/roster/names';
import type { FormerStudent } from '#shared/roster/replies';
import { shortDate } from '#shared/text/dates';
import { byLocale } from '#shared/text/order';
import { endSentence, joinWithAnd } from '#shared/text/sentence';
import { ReasonedButton } from '../common/buttons';
import type { SchoolClass } from '../common/classes';
import { invokeMain } from '../common/client';
import { Disclosure } from '../common/disclosure';
import { EntryForm } from '../common/entry-form';
import { ChoiceField, TextField } from '../common/fields';
import { limitsOf } from '../common/limits';
import type { FormRefusal } from '../common/missing-fields';
import { Notice } from '../common/notice';
import { useOpenRows } from '../common/open-rows';
import { usePress } from '../common/press';
import { RecordRow } from '../common/record-row';

interface FormerStudentsProps {
  students: FormerStudent[];
  /** The ids of those whose name the teacher has typed to add a student. */
  typedAgain: readonly string[];
  yearId: string;
  classes: SchoolClass[];
  /** Called after a child was brought back into this class. */
  onBack: (sectionId: string) => Promise<void>;
  /** Shown between the notice about the typed names and the list, which can be long. */
  children: ReactNode;
}

export function FormerStudents({
  students,
  typedAgain,
  yearId,
  classes,
  onBack,
  children,
}: FormerStudentsProps) {
  const returning = useOpenRows<FormerStudent>();
  const names = displayNames(students.map((student) => ({ ...student, section: student.section_name })));
  const notAdded = students.filter(({ id }) => typedAgain.includes(id));
  // Also those of earlier years whom the teacher has just typed: she can bring them back at once.
  const atOnce = students.filter((student) => student.year_id === yearId || notAdded.includes(student));
  const earlier = students
    .filter((student) => !atOnce.includes(student))
    .sort((a, b) => byLocale(a.last_name, b.last_name) || byLocale(goesBy(a), goesBy(b)));
  const listed = (some: FormerStudent[]) => (
    <ul className="rows">
      {some.map((student) => (
        <RecordRow
          key={student.id}
          about={
            <>
              <b>{names.get(student.id)}</b>
              <p className="hint">{removalOf(student, yearId)}</p>
            </>
          }
          instead={
            returning.has(student) && (
              <BringBack
                student={student}
                yearId={yearId}
                classes={classes}
                onBack={onBack}
                onClose={() => returning.close(student)}
              />
            )
          }
        >
          <ReasonedButton
            className="btn in-row"
            aria-label={`Bring back ${names.get(student.id)}…`}
            waitsForPress
            reason={
              classes.length === 0
                ? 'Add a class on the Year & classes screen first — a child comes back into a class that is still here.'
                : null
            }
            onClick={() => returning.open(student)}
          >
            Bring back…
          </ReasonedButton>
        </RecordRow>
      ))}
    </ul>
  );
  return (
    <>
      {/* Not in the form that adds students: it would push the button away from under the mouse. */}
      {notAdded.length > 0 && (
        <Notice kind="warn">
          Already on file, so not added again:{' '}
          <b>{joinWithAnd(notAdded.map(({ id }) => names.get(id) ?? ''))}</b>. Press “Bring back…”, and what
          is known about their health, family and support comes along. For another child of that name, use
          “Import a list…”.
        </Notice>
      )}
      {children}
      <section className="card">
        <h2>Former students</h2>
        <p className="hint">
          Every child taken off a class list, whatever has happened to the class since. Each comes back into a
          class that is still here, with a reason.
        </p>
        {atOnce.length > 0 && listed(atOnce)}
        {earlier.length > 0 && (
          <Disclosure title={`From earlier school years (${earlier.length})`}>{listed(earlier)}</Disclosure>
        )}
      </section>
    </>
  );
}

/** Says when and why a child was removed: "Removed 9/18/2026 from Room 14 — moved to another school." */
function removalOf(student: FormerStudent, yearId: string): string {
  const { voided_at, void_reason, section_name, section_live, year_id } = student;
  const date = shortDate(voided_at);
  const removal = `Removed ${date} from ${section_name || 'a class'} — ${endSentence(void_reason)}`;
  // Says that the class has been removed, but not for a class of an earlier year: there, the teacher expects it.
  return section_live || year_id !== yearId
    ? removal
    : `${removal} ${section_name || 'That class'} has since been removed, so bringing them back needs a class that is still here.`;
}

interface BringBackProps extends Omit<FormerStudentsProps, 'students' | 'typedAgain' | 'children'> {
  student: FormerStudent;
  onClose: () => void;
}

const fieldId = ({ id }: FormerStudent, name: 'section' | 'reason') => `bring-back-${id}-${name}`;

function BringBack({ student, yearId, classes, onBack, onClose }: BringBackProps) {
  const { press, answerFor, busy } = usePress<'bring-back'>();
  const [sectionId, setSectionId] = useState(student.section_live ? student.section_id : '');
  const [reason, setReason] = useState('');
  const bringBack = () =>
    press('bring-back', async () => {
      await invokeMain(IPC.studentRestore, {
        studentId: student.id,
        sectionId,
        yearId,
        reason: reason.trim(),
      });
      await onBack(sectionId);
      onClose();
    });

  return (
    <EntryForm
      inCard
      title={`Bring ${goesBy(student)} back`}
      refusal={bringBackRefusal(student, sectionId, reason)}
      confirm="Return them to the class"
      busy={busy('bring-back')}
      afterPress={answerFor('bring-back')}
      onSubmit={bringBack}
      opened={{ startAt: fieldId(student, 'section'), leave: 'Leave them off', onLeave: onClose }}
    >
      <p className="hint">
        Everything on their record is still there. They go back on the class list and back into the screens
        that work from it, from today. The reason they came off stays on the record beside the reason they
        came back.
      </p>
      <ChoiceField
        id={fieldId(student, 'section')}
        label="Goes back into"
        choose="Which class…"
        options={classes.map(({ id, name }) => ({
          value: id,
          label: id === student.section_id ? `${name} (the class they came off)` : name,
        }))}
        hint={whatIsLeft(student, sectionId, classes)}
        value={sectionId}
        onChange={setSectionId}
      />
      <TextField
        id={fieldId(student, 'reason')}
        label="Why are they coming back?"
        {...limitsOf(IPC.studentRestore, 'reason')}
        hint="Example: back from the other school"
        value={reason}
        onChange={setReason}
      />
    </EntryForm>
  );
}

/**
 * Says which class the child leaves by going into another one. A homeroom is left only for another homeroom. Any other class
 * is left only if it was the child's only one.
 */
function whatIsLeft(student: FormerStudent, sectionId: string, classes: SchoolClass[]): string | undefined {
  const [from, to] = [student.section_id, sectionId].map((id) => classes.find((each) => each.id === id));
  if (!from || !to || from === to || to.is_homeroom < from.is_homeroom) return undefined;
  const left = from.is_homeroom
    ? `They leave ${from.name}.`
    : `If ${from.name} was their only class, they leave it.`;
  return `${left} What they did there stays on their record.`;
}

function bringBackRefusal(student: FormerStudent, sectionId: string, reason: string): FormRefusal | null {
  if (!sectionId)
    return {
      sentence: student.section_live
        ? 'Choose the class they go back into.'
        : `${student.section_name || 'Their old class'} has been removed, so choose a class that is still here for them to go back into.`,
      focus: fieldId(student, 'section'),
    };
  if (reason.trim() === '')
    return {
      sentence: 'Say why they are coming back. It is kept on the record beside the reason they came off.',
      focus: fieldId(student, 'reason'),
    };
  return null;
}
