import type { BehaviorSeverity } from '#shared/behavior/kinds';
import type { BehaviorEntry, InvolvedStudent } from '#shared/behavior/replies';
import type { Payload } from '#shared/ipc/contract';

/** The fields of the correction form. An empty text means that nothing is chosen. */
export interface Correction {
  date: string;
  time: string;
  categoryId: string;
  severity: BehaviorSeverity | '';
  location: string;
  sectionId: string;
  narrative: string;
  actionTaken: string;
  note: string;
  parentContacted: boolean;
  followUpDate: string;
  /** What is being corrected, in the teacher's words. */
  why: string;
}

/** Returns what the entry says about this child alone. Undefined if the child is not on the entry. */
export const ownPart = (entry: BehaviorEntry, studentId: string): InvolvedStudent | undefined =>
  entry.students.find((student) => student.studentId === studentId);

export function correctionOf(entry: BehaviorEntry, studentId: string): Correction {
  const own = ownPart(entry, studentId);
  return {
    date: entry.occurred_at.slice(0, 10),
    time: entry.occurred_at.slice(11, 16),
    categoryId: entry.category_id ?? '',
    severity: entry.severity ?? '',
    location: entry.location ?? '',
    sectionId: entry.section_id ?? '',
    narrative: entry.narrative,
    actionTaken: entry.actionTaken,
    note: own?.involvementNote ?? '',
    parentContacted: own?.parentContacted ?? false,
    followUpDate: own?.followUpDate ?? '',
    why: '',
  };
}

type StepOn<C extends keyof typeof HOLDS_TEXT> = { channel: C; payload: Payload<C> };
export type Step = { [C in keyof typeof HOLDS_TEXT]: StepOn<C> }[keyof typeof HOLDS_TEXT];

/** Whether a step contains text. If another child's name is typed in it, main saves nothing yet, and reports the name. */
export const HOLDS_TEXT = {
  'behavior:edit-fields': false,
  'behavior:set-flags': false,
  'behavior:edit-text': true,
  'behavior:edit-involvement': true,
};

const orNull = (text: string) => text || null;

/** Returns a request for each part of the entry that differs, in the order in which they are sent. */
export function correctionSteps(entry: BehaviorEntry, studentId: string, to: Correction): Step[] {
  const from = correctionOf(entry, studentId);
  const entryId = entry.id;
  const steps: Step[] = [];

  const location = to.location.trim();
  const fields = {
    ...((to.date !== from.date || to.time !== from.time) && { occurredAt: `${to.date}T${to.time}:00` }),
    ...(to.categoryId !== from.categoryId && { categoryId: orNull(to.categoryId) }),
    ...(to.severity && to.severity !== from.severity && { severity: to.severity }),
    ...(location !== from.location && { location: orNull(location) }),
    ...(to.sectionId !== from.sectionId && { sectionId: orNull(to.sectionId) }),
  };
  const why = to.why.trim();
  const ofFields = (changed: object): Step => ({
    channel: 'behavior:edit-fields',
    payload: { entryId, ...changed, ...(why && { note: why }) },
  });
  if (Object.keys(fields).length > 0) steps.push(ofFields(fields));

  const isInvolved = ownPart(entry, studentId) !== undefined;
  const flags = {
    ...(to.parentContacted !== from.parentContacted && { parentContacted: to.parentContacted }),
    ...(to.followUpDate !== from.followUpDate && { followUpDate: orNull(to.followUpDate) }),
  };
  if (isInvolved && Object.keys(flags).length > 0)
    steps.push({ channel: 'behavior:set-flags', payload: { entryId, studentId, ...flags } });

  if (to.narrative !== from.narrative)
    steps.push({
      channel: 'behavior:edit-text',
      payload: { entryId, field: 'narrative', body: to.narrative },
    });
  if (to.actionTaken !== from.actionTaken)
    steps.push({
      channel: 'behavior:edit-text',
      payload: { entryId, field: 'action', body: to.actionTaken },
    });
  if (isInvolved && to.note !== from.note)
    steps.push({ channel: 'behavior:edit-involvement', payload: { entryId, studentId, body: to.note } });

  // Only `behavior:edit-fields` can store the reason. If none of its fields has changed, sends that request all the same,
  // with the old time.
  const isKept = !why || steps.length === 0 || Object.keys(fields).length > 0;
  return isKept ? steps : [...steps, ofFields({ occurredAt: entry.occurred_at })];
}

/** Returns why the correction cannot be saved yet, or null. */
export function correctionFault({ date, time, why }: Correction, steps: readonly Step[]): string | null {
  if (!date || !time) return 'An entry needs a date and a time for when it happened.';
  if (steps.length > 0) return null;
  return why.trim()
    ? 'Nothing on the entry is different yet, so there is no correction to record.'
    : 'Nothing is different yet.';
}
