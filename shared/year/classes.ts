/**
 * Messages about classes. The Year & classes screen shows them, and the main process refuses a removal with the same words.
 */

export type GradeProfile = 'mark-scale' | 'numeric';

export const NO_CLASS_YET_FOR_GRADES =
  'Add a class before grading; there is no class to grade yet. You add one on the Year & classes screen.';

export function cannotRemoveClass(name: string, onRoll: number): string | undefined {
  if (onRoll <= 0) return undefined;
  const students = onRoll === 1 ? '1 student' : `${onRoll} students`;
  return `${name} has ${students} on its roll. Move or remove them first — their grades, attendance and seating all hang off this class.`;
}

export function classRemovalKeeps(name: string, removedFiled: number): string {
  const filed =
    removedFiled <= 0
      ? `${name} has nobody filed under it.`
      : `${name} has ${removedStudents(removedFiled)} filed under it. They stay on the record, and each can be brought back into a class that is still here from Former students on the Roster screen.`;
  return `${filed} The class comes off Year & classes, the Roster and the Gradebook; its subjects, grades, attendance and seats stay exactly where they are, and its name stays on anything already printed. It can be brought back from Removed classes below.`;
}

export function classRemoved(name: string, removedFiled: number): string {
  if (removedFiled <= 0) return `${name} was removed.`;
  const stay = removedFiled === 1 ? 'stays' : 'stay';
  return `${name} was removed. ${removedStudents(removedFiled)} ${stay} filed under it with their grades, attendance and seats — nothing about them is deleted, and its name stays on anything already printed. Each can be brought back from Former students on the Roster screen; the class itself from Removed classes below.`;
}

export function classRestored(name: string, removedFiled: number): string {
  const back = `${name} is back on Year & classes, the Roster and the Gradebook, with its subjects and its records.`;
  if (removedFiled <= 0) return back;
  const are = removedFiled === 1 ? 'is' : 'are';
  return `${back} ${removedStudents(removedFiled)} ${are} filed under it again — Former students on the Roster screen brings each back to the class list.`;
}

const removedStudents = (count: number) => (count === 1 ? '1 removed student' : `${count} removed students`);
