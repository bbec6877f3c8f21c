import { IPC } from '#shared/ipc/channels';
import { invokeMain } from '../common/client';
import { type Entry, markOf, type Register, type RegisterMark } from './entry';

interface ClassAndDay {
  sectionId: string;
  date: string;
}
export interface Place extends ClassAndDay {
  yearId: string;
}

/** The last save of each register, by `nameOf`. The promise resolves when the save has ended, even if it was refused. */
const taken = new Map<string, Promise<void>>();
const nameOf = ({ sectionId, date }: ClassAndDay) => `${sectionId} ${date}`;

/**
 * Reads a register from the database. If the register is still being saved, waits for that first. Otherwise the old marks
 * would be read, and the next save would write them back.
 */
export async function readRegister(place: ClassAndDay) {
  await taken.get(nameOf(place));
  return invokeMain(IPC.attendanceDay, place);
}

export function takeRegister(...[place, ...marked]: Parameters<typeof saveMarks>): Promise<void> {
  const saving = saveMarks(place, ...marked);
  taken.set(
    nameOf(place),
    saving.catch(() => {}),
  );
  return saving;
}

/**
 * Saves all marks, then the new departures, and finally records the register as taken. Calls `onSaved` for each mark as soon
 * as all of it is stored, so that a second try after a refusal adds no departure twice.
 */
async function saveMarks(
  place: Place,
  entry: Pick<Entry, 'marks'>,
  register: Register,
  onSaved: (studentId: string, mark: RegisterMark) => void,
): Promise<void> {
  const marks = register.studentIds.map((studentId) => {
    const { absent, tardy } = markOf(entry, register, studentId);
    const { reason = 'unverified', excused = false } = absent ?? tardy ?? {};
    const status = absent ? ('absent' as const) : ('present' as const);
    return { ...place, studentId, status, reason, excused, ...(tardy && { arrival: tardy.at }) };
  });
  await invokeMain(IPC.attendanceMarkMany, { marks });
  for (const [studentId, mark] of entry.marks) {
    // For a child who has left the class meanwhile, there is nothing to save. `onSaved` is called all the same, or the mark
    // would stay unsaved forever.
    if (mark.left && register.studentIds.includes(studentId)) {
      const { at: departure, reason, excused } = mark.left;
      await invokeMain(IPC.attendanceAddInterval, {
        studentId,
        date: place.date,
        departure,
        reason,
        excused,
      });
    }
    onSaved(studentId, mark);
  }
  await invokeMain(IPC.attendanceTake, place);
}
