import { IPC } from '#shared/ipc/channels';
import { EmptyState } from '../common/empty-state';
import { useKeepPreviousData, useLoad } from '../common/load';
import { Notice } from '../common/notice';

/** In school days. Work that has been missing for so long is marked as critical. */
const LONG_MISSING = 5;

/** Every missing score of the class, across its subjects. */
export function MissingWork({ sectionId, yearId }: { sectionId: string; yearId: string }) {
  const work = useLoad(IPC.gradeMissingWork, { sectionId, yearId });
  const rows = useKeepPreviousData(work)?.rows;
  return (
    <section className="card">
      <h2>Who owes what</h2>
      {work.error !== null && <Notice kind="error">{work.error}</Notice>}
      {rows?.length === 0 && (
        <EmptyState
          kind="allClear"
          message="Nothing missing right now."
          detail="Every assignment marked missing shows up here until it is turned in."
        />
      )}
      <ul className="rows">
        {rows?.map((row) => {
          const days = row.ageInSchoolDays;
          return (
            <li key={`${row.studentId} ${row.assignmentId}`}>
              <div>
                <b>{row.studentName}</b>
                <p className="hint">
                  <bdi>{row.subjectName}</bdi> · <bdi>{row.assignmentName}</bdi> · due {row.dueDate}
                </p>
              </div>
              <span className={days >= LONG_MISSING ? 'tag danger' : 'tag'}>
                {days} {days === 1 ? 'school day' : 'school days'}
              </span>
            </li>
          );
        })}
      </ul>
      <p className="hint closing">
        Age counts school days since the due date — holidays do not count against a student.
      </p>
    </section>
  );
}
