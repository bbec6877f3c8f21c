import { type KeyboardEvent, useLayoutEffect, useRef, useState } from 'react';
import { IPC } from '#shared/ipc/channels';
import { isNamed } from '#shared/roster/name-comparison';
import { displayNames } from '#shared/roster/names';
import type { FoundStudent, Student } from '#shared/roster/replies';
import { Field } from './fields';
import { limitsOf } from './limits';
import { useLoad } from './load';

const AT_MOST = 8;
/** Nobody has a name as long as a note that was pasted here, which is left whole. */
const { longest: LONGEST } = limitsOf(IPC.studentSearch, 'query');

/** What main is asked for a name that was typed. */
export const searchFor = (typed: string) => ({ query: typed.slice(0, LONGEST), limit: AT_MOST });

/** A name that the teacher typed, and how many rows she went down from the first child of that name. */
export interface TypedName {
  text: string;
  /** Negative if she went up. The arrow keys count before the list of children is here, too. */
  rowsDown: number;
}

/** Finds whom she means among the children found: "mia" is in Damian too, but begins only Mia. */
export function whoIsLikely({ text, rowsDown }: TypedName, found: readonly FoundStudent[]) {
  const begun = found.filter(isNamed(text.slice(0, LONGEST), true));
  const likely = begun.length > 0 ? begun : found;
  const first = likely[0] ? found.indexOf(likely[0]) : -1;
  const at = Math.min(Math.max(first + rowsDown, 0), found.length - 1);
  // There can be more of that name than were found.
  const isOnlyOne = likely.length === 1 && found.length < AT_MOST;
  return { first, at, isClear: isOnlyOne && (rowsDown === 0 || found.length === 1) };
}

interface StudentSearchProps {
  id: string;
  label?: string;
  hint?: string;
  placeholder?: string;
  /** What is typed. Whoever keeps it finds the same children again. */
  text: string;
  onType: (text: string) => void;
  /** With the name that told this child apart from the others found. */
  onPick: (student: Student, name: string) => void;
  /**
   * Enter is often faster than the answer. It ends the name all the same, and who is meant is found out meanwhile
   * (`WhoIsMeant`). Without it the field waits for the answer.
   */
  onName?: (typed: TypedName) => void;
  /** How many letters it takes before anybody is looked for. */
  letters?: number;
  /** The child this is about, who is not offered. */
  without?: string;
  /** What is said when nobody is found. */
  nobody?: string;
  /** What picking does, where that is not plain: the words beside each name, and the whole for a screen reader. */
  does?: { words: string; spoken: (name: string) => string };
}

/** Finds a child by a part of any name. The arrow keys go through those found, Enter picks one. */
export function StudentSearch({
  id,
  label = 'Student',
  hint,
  placeholder = 'Start typing a name…',
  text,
  onType,
  onPick,
  onName,
  letters = 1,
  without,
  nobody,
  does,
}: StudentSearchProps) {
  const query = text.trim().length < letters ? null : searchFor(text);
  const { data } = useLoad(IPC.studentSearch, query);
  // Those found whom the name still fits stay until the next answer, also when that fails. The next answer begins with the
  // same children, so the row that she goes to meanwhile stays the same.
  const kept = useRef<FoundStudent[]>([]);
  if (query === null) kept.current = [];
  else if (data) kept.current = data.students;
  const fits = data ? () => true : isNamed(text.slice(0, LONGEST));
  const found = kept.current.filter((student) => student.id !== without && fits(student));
  // Also apart from a namesake who is not offered.
  const names = displayNames(kept.current);
  const nameOf = ({ id }: Student) => names.get(id) ?? '';

  // The row that she went to stays marked until she types on.
  const [marked, setMarked] = useState<TypedName>({ text, rowsDown: 0 });
  const typed = marked.text === text ? marked : { text, rowsDown: 0 };
  const { first, at } = whoIsLikely(typed, found);
  const goDown = (rowsDown: number) => setMarked({ text, rowsDown });

  // Enter means the child who was typed, not one who is still shown. Where that is not clear she chooses.
  const [entered, setEntered] = useState<TypedName | null>(null);
  useLayoutEffect(() => {
    if (entered === null || (entered.text === text && !data)) return;
    setEntered(null);
    const { at, isClear } = whoIsLikely(entered, found);
    const meant = isClear || entered.rowsDown !== 0 ? found[at] : undefined;
    if (entered.text === text && meant) onPick(meant, nameOf(meant));
  });

  const onKeyDown = (event: KeyboardEvent) => {
    // Here Enter ends a word of a script that is typed in several strokes.
    if (event.nativeEvent.isComposing) return;
    // With Ctrl it sends the form: whoever has sent an entry begins the next one, and its child must not join this one.
    if (event.ctrlKey || event.metaKey) return;
    if (!query || (data && found.length === 0)) return;
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (step) goDown((data ? at - first : typed.rowsDown) + step);
    else if (event.key !== 'Enter') return;
    else if (!data) (onName ?? setEntered)(typed);
    else if (found[at]) onPick(found[at], nameOf(found[at]));
    event.preventDefault();
  };

  return (
    <div className="student-search">
      <Field
        id={id}
        label={label}
        hint={hint}
        control={(described) => (
          <input
            {...described}
            role="combobox"
            aria-autocomplete="list"
            aria-expanded={found.length > 0}
            aria-controls={`${id}-found`}
            aria-activedescendant={found.length > 0 ? `${id}-found-${at}` : undefined}
            autoComplete="off"
            placeholder={placeholder}
            value={text}
            onChange={(event) => onType(event.target.value)}
            onKeyDown={onKeyDown}
          />
        )}
      />
      <div className="found" id={`${id}-found`} role="listbox" aria-label="Students">
        {found.map((student, index) => (
          <button
            key={student.id}
            id={`${id}-found-${index}`}
            type="button"
            role="option"
            tabIndex={-1}
            aria-selected={index === at}
            aria-label={does?.spoken(nameOf(student))}
            onMouseMove={() => index !== at && goDown(index - first)}
            // The focus stays where the name is typed.
            onMouseDown={(event) => event.preventDefault()}
            onClick={() => onPick(student, nameOf(student))}
          >
            {nameOf(student)}
            {does && <span className="link">{does.words}</span>}
          </button>
        ))}
      </div>
      {nobody && data && found.length === 0 && (
        <p className="hint" role="status">
          {nobody}
        </p>
      )}
    </div>
  );
}
