import { IPC } from '#shared/ipc/channels';
import { invokeMain } from '../common/client';
import { type Entry, markOf, type Register, type RegisterMark } from './entry';

export interface Place {
  sectionId: string;
  yearId: string;
  date: string;
}

/**
 * Saves every mark, then the new departures, and then the day counts as taken. `onSaved` is told of each mark as soon
 * as nothing of it is left to save, so that a second try after a refusal adds no departure twice.
 */
export async function takeRegister(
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
