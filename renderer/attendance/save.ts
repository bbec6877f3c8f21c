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

/** When each register that was taken is on file, or was refused. */
const taken = new Map<string, Promise<void>>();
const nameOf = ({ sectionId, date }: ClassAndDay) => `${sectionId} ${date}`;

/**
 * What is on file. She may come back to a register that is still being taken: read now, it would say of the children what it
 * said before, and the next save would write that down.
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
 * Saves every mark, then the new departures, and then the day counts as taken. `onSaved` is told of each mark as soon
 * as nothing of it is left to save, so that a second try after a refusal adds no departure twice.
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
    // Whoever has left the register meanwhile has nothing to save, and must not count as unsaved for good.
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
