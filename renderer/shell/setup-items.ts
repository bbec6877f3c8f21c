import { IPC } from '#shared/ipc/channels';
import type { ChecklistItem } from '../common/app-context';
import { invokeMain } from '../common/client';
import { FIELD } from '../common/focus';

export interface SetupFacts {
  hasYear: boolean;
  /** Classes of the active year. */
  classCount: number;
  /** Students in the first class of the active year. */
  studentCount: number;
  hasBackupFolder: boolean;
  /** Days marked on the school calendar. */
  markedDayCount: number;
  hasTimetable: boolean;
}

export function setupChecklistItems(facts: SetupFacts): ChecklistItem[] {
  return [
    {
      id: 'year',
      title: 'Add your school year',
      why: 'Everything is filed against a year — the gradebook, attendance, report cards and every dated document hang off its first and last day.',
      done: facts.hasYear,
      required: true,
      screen: 'year',
      focus: FIELD.yearLabel,
    },
    {
      id: 'class',
      title: 'Add your class',
      why: 'One group of children — most K–6 teachers have one. Students go into a class, so there is nowhere to put them until it exists.',
      done: facts.classCount > 0,
      required: true,
      screen: 'year',
      focus: FIELD.className,
    },
    {
      id: 'students',
      title: 'Add your students',
      why: 'Type them in, or paste a list from the office. This is the one the rest of Orvane reads from.',
      done: facts.studentCount > 0,
      required: true,
      screen: 'roster',
      focus: FIELD.studentFirstName,
    },
    {
      id: 'backup',
      title: 'Choose where backups go',
      why: 'Do this one before you enter a term of work. Everything lives on this computer alone, so without a backup folder there is nothing to restore from — not after a merge, not after a mistake, not if the laptop goes.',
      done: facts.hasBackupFolder,
      required: false,
      screen: 'backup',
    },
    {
      id: 'calendar',
      title: 'Mark your school calendar',
      why: 'Holidays and closures, so the app counts school days the way your district does rather than assuming every weekday.',
      done: facts.markedDayCount > 0,
      required: false,
      screen: 'schedule',
      focus: FIELD.calendarFrom,
    },
    {
      id: 'timetable',
      title: 'Set up your timetable',
      why: 'The shape of your week, so the schedule, the sub folder and the pull-out grid all know what happens when.',
      done: facts.hasTimetable,
      required: false,
      screen: 'schedule',
    },
  ];
}

/** How many items still have to be done before the program is useful. */
export const requiredLeft = (items: readonly ChecklistItem[]): number =>
  items.filter((item) => item.required && !item.done).length;

/** Counts the optional items as well. */
export const notSetUpCount = (items: readonly ChecklistItem[]): number =>
  items.filter((item) => !item.done).length;

/** Never rejects, because the first screen waits for the result. If something cannot be read, it counts as not set up. */
export async function readSetupFacts(): Promise<SetupFacts> {
  const [yearId, hasBackupFolder] = await Promise.all([
    orElse(undefined, async () => (await invokeMain(IPC.yearList)).active?.id),
    // Does not load the list of backups: that would wake the disk with the backups, and wait for it, at every change of
    // screen.
    orElse(false, async () => Boolean((await invokeMain(IPC.settingsRead)).settings['backup.folder'])),
  ]);
  const ofYear = yearId === undefined ? NOTHING : await readYearFacts(yearId);
  return { hasYear: yearId !== undefined, hasBackupFolder, ...ofYear };
}

const NOTHING = { classCount: 0, studentCount: 0, markedDayCount: 0, hasTimetable: false };

async function readYearFacts(yearId: string): Promise<typeof NOTHING> {
  const [classes, markedDayCount, hasTimetable] = await Promise.all([
    orElse([], async () => (await invokeMain(IPC.sectionList, { yearId })).sections),
    orElse(0, async () => (await invokeMain(IPC.calendarDays, { yearId })).days.length),
    orElse(false, async () => (await invokeMain(IPC.scheduleCycle, { yearId })).cycle !== null),
  ]);
  const first = classes[0];
  const studentCount = first
    ? await orElse(0, async () => (await invokeMain(IPC.rosterList, { sectionId: first.id })).students.length)
    : 0;
  return { classCount: classes.length, studentCount, markedDayCount, hasTimetable };
}

async function orElse<T>(notSetUp: T, read: () => Promise<T>): Promise<T> {
  try {
    return await read();
  } catch {
    return notSetUp;
  }
}
