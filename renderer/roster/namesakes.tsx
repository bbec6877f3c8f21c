import { IPC } from '#shared/ipc/channels';
import { sameName, withoutSuffix } from '#shared/roster/csv-import';
import { displayNames } from '#shared/roster/names';
import type { Student } from '#shared/roster/replies';
import { limitsOf } from '../common/limits';
import { useLoad } from '../common/load';
import { Notice } from '../common/notice';

/** Returns the request that finds all children of this name, in any class and year. It can find others as well. */
export const searchForNamesakes = ({ first_name, last_name }: Pick<Student, 'first_name' | 'last_name'>) => ({
  query: withoutSuffix(`${first_name} ${last_name}`).slice(0, limitsOf(IPC.studentSearch, 'query').longest),
  limit: 100,
});

interface NamesakesProps {
  /** The records that the teacher has added although there was a child of that name already, oldest first. */
  added: readonly Student[];
  onMerge: (survivorId: string, mergedId: string) => void;
}

/**
 * Leads to the merge of each new record with the earlier ones of the same name. Only the teacher knows whether they are one
 * child. If so, the new record lacks the child's allergies, and the adults who must not collect them.
 */
export const Namesakes = (props: NamesakesProps) => (
  <div className="stack namesakes">
    <Notice kind="warn">
      Added, but a child of that name was on file already. If it is the same child, merge the two records:
      until then, the new one knows nothing of their health, their family or who may collect them.
      <ul>
        {props.added.map((student) => (
          <Merges key={student.id} student={student} {...props} />
        ))}
      </ul>
    </Notice>
  </div>
);

function Merges({ student, added, onMerge }: NamesakesProps & { student: Student }) {
  const { data } = useLoad(IPC.studentSearch, searchForNamesakes(student));
  const children = data?.students.filter((child) => sameName(child, student)) ?? [];
  // The new record is no longer found if it was merged, removed or renamed.
  if (!children.some(({ id }) => id === student.id)) return null;
  const names = displayNames(children);
  // If there are three records, the second and the third one are merged into the first.
  const turnOf = (child: Student) => added.findIndex(({ id }) => id === child.id);
  const first = Math.min(...children.map(turnOf));
  return children
    .filter((child) => turnOf(child) === first && child.id !== student.id)
    .map(({ id }) => (
      <li key={id}>
        <button type="button" className="link" onClick={() => onMerge(id, student.id)}>
          Merge {names.get(id)}…
        </button>
      </li>
    ));
}
