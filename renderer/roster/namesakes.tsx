import { IPC } from '#shared/ipc/channels';
import { sameName, withoutSuffix } from '#shared/roster/csv-import';
import { displayNames } from '#shared/roster/names';
import type { Student } from '#shared/roster/replies';
import { invokeMain } from '../common/client';
import { limitsOf } from '../common/limits';
import { useAnswer, useLastGoodData } from '../common/load';
import { Notice } from '../common/notice';

const { longest: LONGEST } = limitsOf(IPC.studentSearch, 'query');

/** Returns the children of this name, in any class and year. */
export async function namesakesOf(typed: Pick<Student, 'first_name' | 'last_name'>) {
  const query = withoutSuffix(`${typed.first_name} ${typed.last_name}`);
  const { students } = await invokeMain(IPC.studentSearch, { query: query.slice(0, LONGEST), limit: 100 });
  return students.filter((child) => sameName(child, typed));
}

interface NamesakesProps {
  /** The records that the teacher has added although there was a child of that name already, oldest first. */
  added: readonly Student[];
  onMerge: (survivorId: string, mergedId: string) => void;
}

/**
 * Leads to the merge of each new record with the earlier ones of the same name. Only the teacher knows whether they are one
 * child. If so, the new record lacks the child's allergies, and the adults who must not collect them.
 */
export function Namesakes({ added, onMerge }: NamesakesProps) {
  const ids = added.map(({ id }) => id);
  const found = useLastGoodData(useAnswer(ids.join(), () => Promise.all(added.map(namesakesOf))));
  const merges = (found ?? []).flatMap((children, index) => {
    const student = children.find(({ id }) => id === ids[index]);
    // The new record is no longer found if it was merged, removed or renamed.
    if (!student) return [];
    const names = displayNames(children);
    // If there are three records, the second and the third one are merged into the first.
    const turnOf = ({ id }: Student) => ids.indexOf(id);
    const first = Math.min(...children.map(turnOf));
    return children
      .filter((child) => turnOf(child) === first && child !== student)
      .map(({ id }) => ({ survivorId: id, mergedId: student.id, name: names.get(id) }));
  });
  if (merges.length === 0) return null;
  return (
    <div className="stack">
      <Notice kind="warn">
        Added, but a child of that name was on file already. If it is the same child, merge the two records:
        until then, the new one knows nothing of their health, their family or who may collect them.
        <ul>
          {merges.map(({ survivorId, mergedId, name }) => (
            <li key={survivorId + mergedId}>
              <button type="button" className="link" onClick={() => onMerge(survivorId, mergedId)}>
                Merge {name}…
              </button>
            </li>
          ))}
        </ul>
      </Notice>
    </div>
  );
}
