import { type ReactNode, useLayoutEffect } from 'react';
import { IPC } from '#shared/ipc/channels';
import { displayNames } from '#shared/roster/names';
import type { Student } from '#shared/roster/replies';
import { Chips } from '../common/chips';
import { invokeMain } from '../common/client';
import { focusById } from '../common/focus';
import { useLoad } from '../common/load';
import { searchFor, type TypedName, whoIsLikely } from '../common/student-search';

const NOBODY = 'No student matches that.';

interface WhoIsMeantProps {
  /** The name that the teacher ended with Enter before the search was answered. */
  typed: TypedName;
  /**
   * Whether the teacher sent the form before she could see which child was found. If several fit, she then has to choose.
   */
  isSent: boolean;
  onFound: (student: Student, name: string) => void;
  /** The id of the field that gets the focus once she has chosen. */
  goOnAt: string;
  /** Shown while it is not clear who is meant. For example a button that removes the name. */
  children?: ReactNode;
}

/**
 * Finds the child for a typed name while the teacher writes on. If nobody is found, says so. If it is not clear who is
 * meant, lets her choose.
 */
export function WhoIsMeant({ typed, isSent, onFound, goOnAt, children }: WhoIsMeantProps) {
  const { data } = useLoad(IPC.studentSearch, searchFor(typed.text));
  const fits = data?.students ?? [];
  const names = displayNames(fits);
  const take = (student: Student) => onFound(student, names.get(student.id) ?? '');
  const { at, isClear } = whoIsLikely(typed, fits);
  const meant = isClear || !isSent ? fits[at] : undefined;
  useLayoutEffect(() => {
    if (meant) take(meant);
  });

  if (!data || meant) return null;
  return (
    <>
      {fits.length === 0 ? (
        <p className="hint">{NOBODY}</p>
      ) : (
        <Chips
          label={`Who is ${typed.text}?`}
          chips={fits.map(({ id }) => ({ value: id, label: names.get(id) }))}
          onPress={(id) => {
            for (const student of fits) if (student.id === id) take(student);
            focusById(goOnAt);
          }}
        />
      )}
      {children}
    </>
  );
}

/** Finds the child for a form that was sent before the search was answered. Throws unless exactly one child can be meant. */
export async function theOnlyOne(typed: TypedName): Promise<Student> {
  const { students } = await invokeMain(IPC.studentSearch, searchFor(typed.text));
  const { at, isClear } = whoIsLikely(typed, students);
  const meant = students[at];
  if (!meant) throw new Error(NOBODY);
  // This message is still shown after the teacher has chosen a child, and has to be true then, too.
  if (!isClear) throw new Error('Not saved yet: several students match that name.');
  return meant;
}
