import type { ClassPlan, ExamPlan, ImportDecisions, ImportPlan } from '#shared/exam-import/plan';
import {
  goesByHere,
  hasThisName,
  useChild as offerOf,
  readableDate,
  sameAsLastTime,
  sameAsLastTimeFor,
} from '#shared/exam-import/sentences';

/* Suggests answers that need only one click, and makes sure that no two controls on the screen have the same label. */

/** Suggests a child of the class who goes by, or legally has, exactly the student's name in the file. */
export interface NameOffer {
  label: string;
  note: string;
  studentId: string;
}

/** Suggests the subject and category of the last exam of the class. */
export interface PlacementOffer {
  label: string;
  subjectId: string;
  categoryId: string | null;
}

type Offers = ReturnType<typeof offersFor>;

/** The props of every part of a class's card. */
export interface AnswersProps {
  examClass: ClassPlan;
  answers: ImportDecisions;
  offers: Offers;
  onAnswer: (answers: ImportDecisions) => void;
}

export const offersFor = (plan: ImportPlan, answers: ImportDecisions) => ({
  handles: examHandles(plan),
  children: nameOffers(plan, answers),
  places: lastTimeOffers(plan, answers),
});

/** Whether the screen asks for the subject and category of this exam. */
export const isPlaced = ({ outcome }: ExamPlan): boolean =>
  outcome.kind === 'new' || outcome.kind === 'placement-needed' || outcome.kind === 'not-yet';

const asking = ({ classes }: ImportPlan): ExamPlan[] =>
  classes.flatMap(({ outcome, exams }) => (outcome.kind === 'tied' ? exams.filter(isPlaced) : []));

/** Makes two names equal if only capitals, spaces or the encoding of accents differ. */
const comparable = (name: string) => name.normalize('NFC').trim().replace(/\s+/g, ' ').toLowerCase();

export function countOf(texts: readonly string[]): (text: string) => number {
  const counts = new Map<string, number>();
  for (const text of texts) counts.set(text, (counts.get(text) ?? 0) + 1);
  return (text) => counts.get(text) ?? 0;
}

/** Adds "(1 of 2)" to texts that occur more than once. If all texts end with `end`, the number comes before that. */
export function numbered(texts: readonly string[], end = ''): string[] {
  const total = countOf(texts);
  const seen = new Map<string, number>();
  return texts.map((text) => {
    if (total(text) === 1) return text;
    const place = (seen.get(text) ?? 0) + 1;
    seen.set(text, place);
    return `${text.slice(0, text.length - end.length)} (${place} of ${total(text)})${end}`;
  });
}

/** Adds the day to a name that occurs more than once, and a number if the day is the same too. */
export function toldApart(exams: readonly { name: string; givenOn: string }[]): string[] {
  const total = countOf(exams.map(({ name }) => name));
  return numbered(
    exams.map(({ name, givenOn }) => (total(name) === 1 ? name : `${name}, given ${readableDate(givenOn)}`)),
  );
}

/** Returns the name of each exam for the labels of its controls. Null if the screen asks about only one exam. */
export function examHandles(plan: ImportPlan): ReadonlyMap<string, string | null> {
  const exams = asking(plan);
  if (exams.length < 2) return new Map(exams.map(({ examId }) => [examId, null]));
  const handles = toldApart(exams.map(({ title, givenOn }) => ({ name: `“${title}”`, givenOn })));
  return new Map(exams.map(({ examId }, index) => [examId, handles[index] ?? null]));
}

/** Returns the label for the picker of each student. No two are the same. */
export function pickerNames({ students }: ClassPlan): ReadonlyMap<string, string> {
  const names = numbered(students.map(({ fileName }) => fileName));
  return new Map(students.map(({ examStudentId }, index) => [examStudentId, names[index] ?? '']));
}

/** Returns the offers by `studentKey`. Offers no child if the name could mean two, or if the child is already matched. */
export function nameOffers(plan: ImportPlan, answers: ImportDecisions): ReadonlyMap<string, NameOffer> {
  const offers = new Map<string, NameOffer>();
  for (const { examClassId, outcome, students, roster } of plan.classes) {
    if (outcome.kind !== 'tied') continue;
    const inFile = students.map(({ fileName }) => comparable(fileName));
    const own = answers.students.filter((answer) => answer.examClassId === examClassId);
    const chosen = new Set(own.map(({ studentId }) => studentId));
    const answered = new Set(own.map(({ examStudentId }) => examStudentId));
    const children = roster.map((child) => ({
      ...child,
      names: [comparable(child.goesBy), comparable(child.legalName)],
    }));
    for (const { examStudentId, fileName, outcome: student } of students) {
      if (student.kind !== 'match-needed' || answered.has(examStudentId)) continue;
      const name = comparable(fileName);
      const [child, namesake] = children.filter(({ names }) => names.includes(name));
      if (!child || namesake || child.taken || chosen.has(child.studentId)) continue;
      if (inFile.filter((each) => child.names.includes(each)).length > 1) continue;
      offers.set(studentKey(examClassId, examStudentId), {
        label: offerOf(child.name),
        note:
          name === child.names[0]
            ? hasThisName(child.name, outcome.className)
            : goesByHere(child.legalName, child.goesBy, outcome.className),
        studentId: child.studentId,
      });
    }
  }
  return offers;
}

export const studentKey = (examClassId: string, examStudentId: string) => `${examClassId}:${examStudentId}`;

/** Returns the offers by exam id. */
export function lastTimeOffers(
  plan: ImportPlan,
  answers: ImportDecisions,
): ReadonlyMap<string, PlacementOffer> {
  const handles = examHandles(plan);
  const answered = new Set(answers.exams.map(({ examId }) => examId));
  const offers = new Map<string, PlacementOffer>();
  for (const { outcome, lastTime, exams } of plan.classes) {
    if (outcome.kind !== 'tied' || !lastTime) continue;
    const { subjectId, subjectName, categoryId, categoryName } = lastTime;
    for (const { examId, outcome: exam } of exams) {
      if (exam.kind !== 'placement-needed' || exam.subjectId !== null || answered.has(examId)) continue;
      const handle = handles.get(examId) ?? null;
      const label =
        handle === null
          ? sameAsLastTime(subjectName, categoryName)
          : sameAsLastTimeFor(handle, subjectName, categoryName);
      offers.set(examId, { label, subjectId, categoryId });
    }
  }
  return offers;
}
