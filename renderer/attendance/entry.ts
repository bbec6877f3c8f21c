import type { AttendanceDay } from '#shared/attendance/day';
import { type AttendanceReason, defaultExcused, type ReasonMapping } from '#shared/attendance/kinds';

/** A register as it is typed: everybody is there, and only the exceptions are touched. */

export interface Why {
  reason: AttendanceReason;
  excused: boolean;
}
export type Timed = Why & { at: string };

/** What one child's row will be saved as. A departure that is on file already is not a part of it. */
export interface RegisterMark {
  absent?: Why;
  tardy?: Timed;
  left?: Timed;
}
export type Exception = keyof RegisterMark;

const UNVERIFIED: Why = { reason: 'unverified', excused: false };

function storedMark(day: AttendanceDay | undefined): RegisterMark {
  if (day?.status === 'absent') return { absent: { ...UNVERIFIED, ...day.absence } };
  return day?.tardy ? { tardy: { ...day.tardy, at: day.tardy.arrival } } : {};
}

/** The time out of the room from which the child has not come back. */
export const openDeparture = (day: AttendanceDay | undefined) =>
  day?.outIntervals.find(({ returned }) => returned === null);

export const REASON_KEYS: Record<string, AttendanceReason> = {
  u: 'unverified',
  i: 'illness',
  m: 'medical',
  f: 'family',
  v: 'vacation',
  b: 'school-business',
  s: 'suspension',
  o: 'other',
};

export interface Entry {
  /** What has been typed and not saved, by child. */
  marks: ReadonlyMap<string, RegisterMark>;
  /** The row that the keys act on. */
  row: number;
  /** The exception of that row whose reason is asked for. */
  asks: Exception | null;
}

export interface Register {
  studentIds: readonly string[];
  days: ReadonlyMap<string, AttendanceDay>;
  mapping: ReasonMapping;
}

export const markOf = (
  { marks }: Pick<Entry, 'marks'>,
  { days }: Register,
  studentId: string,
): RegisterMark => marks.get(studentId) ?? storedMark(days.get(studentId));

export const withMark = <E extends Pick<Entry, 'marks'>>(
  entry: E,
  studentId: string,
  mark: RegisterMark,
): E => ({
  ...entry,
  marks: new Map(entry.marks).set(studentId, mark),
});

/** What was typed while these were saved. A departure among them is on file now, and must not be added again. */
export const stillToSave = (marks: Entry['marks'], saved: Entry['marks']): Entry['marks'] =>
  new Map(
    [...marks]
      .filter(([id, mark]) => mark !== saved.get(id))
      .map(([id, mark]) => [id, saved.get(id)?.left ? { ...mark, left: undefined } : mark]),
  );

/** The entry after a key, or nothing for a key that the register has no use for. */
export function pressKey(entry: Entry, register: Register, pressed: string, now: string): Entry | undefined {
  const { row, asks } = entry;
  const studentId = register.studentIds[row];
  if (studentId === undefined) return undefined;
  const key = pressed.length === 1 ? pressed.toLowerCase() : pressed;
  const mark = markOf(entry, register, studentId);
  const goTo = (to: number) => ({
    row: Math.max(0, Math.min(to, register.studentIds.length - 1)),
    asks: null,
  });

  if (asks) {
    if (key === 'Enter') return { ...entry, ...goTo(row + 1) };
    if (key === 'Escape') return { ...entry, asks: null };
    const reason = REASON_KEYS[key];
    if (!reason) return entry;
    const why = { reason, excused: defaultExcused(reason, register.mapping) };
    return {
      ...withMark(entry, studentId, { ...mark, [asks]: { ...mark[asks], ...why } }),
      ...goTo(row + 1),
    };
  }

  const ask = (exception: Exception, marked: RegisterMark): Entry => ({
    ...withMark(entry, studentId, marked),
    asks: exception,
  });
  switch (key) {
    case 'ArrowDown':
      return { ...entry, ...goTo(row + 1) };
    case 'ArrowUp':
      return { ...entry, ...goTo(row - 1) };
    case 'a':
      return ask('absent', { absent: UNVERIFIED });
    case 't':
      // Whoever was marked absent and was there for a part of the day had the same reason.
      return ask('tardy', {
        left: mark.left,
        tardy: mark.tardy ?? { ...(mark.absent ?? UNVERIFIED), at: now },
      });
    case 'l':
      // On file already: only taking it back changes it.
      if (openDeparture(register.days.get(studentId)))
        return withMark(entry, studentId, { tardy: mark.tardy });
      return ask('left', {
        tardy: mark.tardy,
        left: mark.left ?? { ...(mark.absent ?? UNVERIFIED), at: now },
      });
    case 'p':
      return { ...withMark(entry, studentId, {}), ...goTo(row + 1) };
    case ' ':
      // The browser would scroll a page on, away from the child.
      return entry;
    default:
      return undefined;
  }
}

/** What a row shows. */
export interface Shown extends Why {
  exception: Exception;
  at?: string;
  /** On file, where nothing but taking it back changes it. */
  fixed?: boolean;
}

export function exceptionsOf(mark: RegisterMark, day: AttendanceDay | undefined): Shown[] {
  if (mark.absent) return [{ exception: 'absent', ...mark.absent }];
  const out = openDeparture(day);
  const left =
    mark.left ?? (out && { at: out.departure, reason: out.reason, excused: out.excused, fixed: true });
  return [
    ...(mark.tardy ? [{ exception: 'tardy' as const, ...mark.tardy }] : []),
    ...(left ? [{ exception: 'left' as const, ...left }] : []),
  ];
}

export function countRegister(
  entry: Pick<Entry, 'marks'>,
  register: Register,
): Record<'present' | Exception, number> {
  const rows = register.studentIds.map((id) =>
    exceptionsOf(markOf(entry, register, id), register.days.get(id)).map(({ exception }) => exception),
  );
  const having = (exception: Exception) => rows.filter((row) => row.includes(exception)).length;
  const absent = having('absent');
  return { present: rows.length - absent, absent, tardy: having('tardy'), left: having('left') };
}
