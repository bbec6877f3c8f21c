import { hasPlainNames, type PeerRosterEntry } from './peer-refs';
import type { PlainNameReport } from './replies';

/** An entry, also one that is still being written. */
interface WithTexts {
  narrative?: string;
  actionTaken?: string;
  students: readonly { studentId: string; involvementNote?: string }[];
}

type Text = Omit<PlainNameReport, 'hits'> & { body: string; mayBeNamed: string[] };

/** The children an entry is about may be named in its own texts, and in the note about a child only that one. */
export function textsOf({ narrative = '', actionTaken = '', students }: WithTexts): Text[] {
  const involved = students.map(({ studentId }) => studentId);
  return [
    { field: 'narrative', body: narrative, mayBeNamed: involved },
    { field: 'action', body: actionTaken, mayBeNamed: involved },
    ...students.map(({ studentId, involvementNote = '' }) => ({
      ...{ field: 'involvement' as const, ownerStudentId: studentId },
      ...{ body: involvementNote, mayBeNamed: [studentId] },
    })),
  ];
}

/** Whether a text names another child in plain words, also by a name that nobody had when it was written. */
export const namesOthers = (
  entry: WithTexts & { unresolved: boolean },
  roster: readonly PeerRosterEntry[],
): boolean =>
  entry.unresolved ||
  textsOf(entry).some(({ body, mayBeNamed }) =>
    hasPlainNames(body, roster, { excludeStudentIds: mayBeNamed }),
  );
