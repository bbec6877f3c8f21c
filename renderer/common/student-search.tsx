import { type KeyboardEvent, useLayoutEffect, useRef, useState } from 'react';
import { IPC } from '#shared/ipc/channels';
import { displayNames } from '#shared/roster/names';
import type { FoundStudent, Student } from '#shared/roster/replies';
import { Field } from './fields';
import { limitsOf } from './limits';
import { useLoad } from './load';

const AT_MOST = 8;
/** Nobody has a name as long as a note that was pasted here, which is left whole. */
const { longest: LONGEST } = limitsOf(IPC.studentSearch, 'query');

interface StudentSearchProps {
  id: string;
  label?: string;
  hint?: string;
  placeholder?: string;
  /** What is typed. Whoever keeps it finds the same children again. */
  text: string;
  onType: (text: string) => void;
  /** With the name that told this child apart from the others found, and what she has typed since she pressed Enter. */
  onPick: (student: Student, name: string, typedOn: string) => void;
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
  letters = 1,
  without,
  nobody,
  does,
}: StudentSearchProps) {
  // Enter is often faster than the answer. It means the child who was typed, not the one still shown, and what follows
  // it is no part of the name.
  const [awaited, setAwaited] = useState<string | null>(null);
  const name = awaited !== null && text.startsWith(awaited) ? awaited : text;
  const query = name.trim().length < letters ? null : name.slice(0, LONGEST);
  const { data, loading } = useLoad(IPC.studentSearch, query === null ? null : { query, limit: AT_MOST });
  // Those found stay until the next answer, also when that fails.
  const kept = useRef<FoundStudent[]>([]);
  if (query === null) kept.current = [];
  else if (data) kept.current = data.students;
  const found = kept.current.filter((student) => student.id !== without);
  // Also apart from a namesake who is not offered.
  const names = displayNames(kept.current);
  const nameOf = ({ id }: Student) => names.get(id) ?? '';

  // Whoever she goes to stays marked until she types on, also when the answer comes only then.
  const [marked, setMarked] = useState({ text, id: '' });
  if (marked.text !== text) setMarked({ text, id: '' });
  const chosen = found.findIndex((student) => student.id === marked.id);
  const at = Math.max(chosen, 0);
  const mark = (index: number) => setMarked({ text, id: found[index]?.id ?? '' });

  const first = found[0];
  // At once with the answer: a letter between the two would be typed into nothing.
  useLayoutEffect(() => {
    if (awaited === null || loading) return;
    setAwaited(null);
    if (awaited !== name || !data || !first) return;
    // Whoever changes the child finds the name again, without what follows it.
    onType(name);
    onPick(first, names.get(first.id) ?? '', text.slice(name.length));
  }, [awaited, loading, name, text, data, first, names, onType, onPick]);

  const onKeyDown = (event: KeyboardEvent) => {
    // Here Enter ends a word of a script that is typed in several strokes.
    if (event.nativeEvent.isComposing) return;
    const to = { ArrowDown: at + 1, ArrowUp: at - 1 }[event.key];
    if (event.key === 'Enter' && loading && chosen === -1) setAwaited(name);
    else if (found.length === 0) return;
    else if (event.key === 'Enter' && found[at]) onPick(found[at], nameOf(found[at]), '');
    else if (to !== undefined) mark(Math.min(Math.max(to, 0), found.length - 1));
    else return;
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
            onMouseMove={() => index !== at && mark(index)}
            // The focus stays where the name is typed.
            onMouseDown={(event) => event.preventDefault()}
            onClick={() => onPick(student, nameOf(student), '')}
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
