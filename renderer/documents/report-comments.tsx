import { type ComponentProps, useEffect, useRef, useState } from 'react';
import type { BatchStudent } from '#shared/documents/batch';
import { IPC } from '#shared/ipc/channels';
import { invokeMain } from '../common/client';
import { typedFault } from '../common/field-check';
import { Field } from '../common/fields';
import { limitsOf } from '../common/limits';
import { useLoad } from '../common/load';
import { errorMessage, usePress } from '../common/press';
import { StudentChoice } from '../common/student-choice';
import type { Context } from './documents';

/** What the teacher writes on the report cards, one child after another. It is saved as soon as she leaves the box. */
export function ReportComments({
  yearId,
  periodId: gradingPeriodId,
  students,
}: Context & { students: readonly BatchStudent[] }) {
  const [chosen, choose] = useState('');
  const child = students.find(({ studentId }) => studentId === chosen) ?? students[0];
  const { press, outcome, answerFor } = usePress<'comment'>();
  /** What could not be saved, until she comes back to that child. */
  const unsaved = useRef(new Map<string, string>());

  const about = child && gradingPeriodId && { studentId: child.studentId, gradingPeriodId };
  const place = JSON.stringify(about);
  const save = (body: string, fault: string | undefined) =>
    press('comment', async () => {
      if (!about) return undefined;
      unsaved.current.set(place, body);
      try {
        if (fault) throw new Error(fault);
        await invokeMain(IPC.documentsSaveComment, { ...about, yearId, kind: 'report-card', body });
      } catch (refusal) {
        throw new Error(`The comment for ${child?.goesBy} is not saved. ${errorMessage(refusal)}`);
      }
      unsaved.current.delete(place);
      return 'Comment saved.';
    });

  const refused = answerFor('comment');
  return (
    <section className="card form report-comments">
      <h2>Report comments</h2>
      <p className="hint">The app never writes these. An empty box prints as an empty box.</p>
      <StudentChoice
        id="comment-student"
        students={students.map((student) => ({ id: student.studentId, ...student }))}
        choose={students.length > 0 ? undefined : ''}
        value={child?.studentId ?? ''}
        onChange={choose}
      />
      {about ? (
        <CommentBox key={place} about={about} start={unsaved.current.get(place)} onLeave={save} />
      ) : (
        <Box value="" readOnly />
      )}
      <p className="reason-line" role="status">
        {outcome}
        {refused && <span className="reason">{refused}</span>}
      </p>
    </section>
  );
}

interface CommentBoxProps {
  about: { studentId: string; gradingPeriodId: string };
  start: string | undefined;
  onLeave: (text: string, fault: string | undefined) => void;
}

/** Belongs to one child and one period for as long as it stands, so that no text can land on another report card. */
function CommentBox({ about, start, onLeave }: CommentBoxProps) {
  const { data, error } = useLoad(IPC.documentsComment, { ...about, kind: 'report-card' });
  const [typed, setTyped] = useState(start);
  const box = useRef<HTMLTextAreaElement>(null);
  const stored = data && (data.comment?.body ?? '');
  const text = typed ?? stored;

  const leave = () => {
    if (typed !== undefined && box.current) onLeave(typed, typedFault(box.current));
  };
  // What is typed when the window closes is no less typed.
  useEffect(() => {
    window.addEventListener('pagehide', leave);
    return () => window.removeEventListener('pagehide', leave);
  });

  return (
    <Box
      ref={box}
      value={text ?? ''}
      // Until it is known what stands there, nothing can be written over it.
      readOnly={text === undefined}
      wrong={error}
      onChange={(event) => setTyped(event.target.value)}
      onBlur={leave}
    />
  );
}

const Box = ({ wrong, ...attributes }: ComponentProps<'textarea'> & { wrong?: string | null }) => (
  <Field
    id="comment"
    label="Report card comment"
    longest={limitsOf(IPC.documentsSaveComment, 'body').longest}
    wrong={wrong}
    control={(described) => <textarea rows={10} {...attributes} {...described} />}
  />
);
