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
  /** The name that she ended with Enter before anybody was found. */
  typed: TypedName;
  /** She sent it before she could see whom she gets, so of several she has to choose. */
  isSent: boolean;
  onFound: (student: Student, name: string) => void;
  /** The field in which she goes on once she has chosen. */
  goOnAt: string;
  /** What else she can do about a name that is not clear. */
  children?: ReactNode;
}

/** Finds the child to a name while she writes on, or says why it cannot. */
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

/** For what is sent before anybody was found: only one child can be meant. */
export async function theOnlyOne(typed: TypedName): Promise<Student> {
  const { students } = await invokeMain(IPC.studentSearch, searchFor(typed.text));
  const { at, isClear } = whoIsLikely(typed, students);
  const meant = students[at];
  if (!meant) throw new Error(NOBODY);
  // Still true once she has chosen.
  if (!isClear) throw new Error('Not saved yet: several students match that name.');
  return meant;
}
