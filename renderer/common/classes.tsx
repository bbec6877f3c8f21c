import { useState } from 'react';
import { IPC } from '#shared/ipc/channels';
import type { Reply } from '#shared/ipc/contract';
import { invokeMain } from './client';
import { ChoiceField } from './fields';
import { useAnswer } from './load';
import { Notice } from './notice';

type Year = Reply<'year:list'>['years'][number];
export type SchoolClass = Reply<'section:list'>['sections'][number];

export interface YearAndClass {
  /** The active school year; null without one, undefined until it is known. */
  year: Year | null | undefined;
  classes: SchoolClass[];
  /** The chosen class: the first one until the teacher chooses. */
  chosen: SchoolClass | undefined;
  choose: (classId: string) => void;
  error: string | null;
  loading: boolean;
  /** Reads year and classes again, after either was changed. */
  reload: () => Promise<void>;
}

/** The active year, its classes and the class this screen is about. */
export function useYearAndClass(): YearAndClass {
  const [classId, choose] = useState<string | null>(null);
  const { data, error, loading, reload } = useAnswer('active year and classes', async () => {
    const { active } = await invokeMain(IPC.yearList);
    const classes = active ? (await invokeMain(IPC.sectionList, { yearId: active.id })).sections : [];
    return { year: active, classes };
  });
  const classes = data?.classes ?? [];
  return {
    year: data?.year,
    classes,
    chosen: classes.find((each) => each.id === classId) ?? classes[0],
    choose,
    error,
    loading,
    reload,
  };
}

/** "Class" with its list, for the head of a screen. Draws nothing while there is no class, unless `evenEmpty`. */
export function ClassPicker({
  from,
  id = 'section',
  nameOf = (each) => each.name,
  evenEmpty = false,
}: {
  from: YearAndClass;
  id?: string;
  nameOf?: (each: SchoolClass) => string;
  evenEmpty?: boolean;
}) {
  if (from.classes.length === 0 && !evenEmpty) return null;
  return (
    <ChoiceField
      id={id}
      label="Class"
      inline
      choose={from.classes.length === 0 ? '— none yet —' : undefined}
      value={from.chosen?.id ?? ''}
      options={from.classes.map((each) => ({ value: each.id, label: nameOf(each) }))}
      onChange={from.choose}
    />
  );
}

/** All that a screen can show which works inside a school year, while there is none. */
export function NoYearNotice() {
  return <Notice kind="warn">Add a school year on the “Year & classes” screen first.</Notice>;
}

/** Such a screen until its year is known, and when there is none. */
export function ScreenWithoutYear({ name, from }: { name: string; from: YearAndClass }) {
  return (
    <>
      <header className="screen-head">
        <h1>{name}</h1>
      </header>
      <div className="stack">
        {from.error && <Notice kind="error">{from.error}</Notice>}
        {!from.loading && <NoYearNotice />}
      </div>
    </>
  );
}
