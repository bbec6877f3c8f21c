import { applyImport } from '../main/exam-import/import';
import { requireDb } from '../main/state';
import { type GivenClass, readResults } from './exam-results';
import type { Sample, SampleClass } from './sample';

const SCHOOL_DAYS_APART = 15;

/** Adds an exam in the first subject of each class every three weeks. The results are imported on the next school day. */
export function examImport(sample: Sample): void {
  const { days, at, ask } = sample;
  const rooms = sample.classes.map((room) => ({
    ...room,
    // Only children who are still in the class.
    children: ask('roster:list', { sectionId: room.id }).students,
  }));
  days.forEach((givenOn, index) => {
    const nextDay = days[index + 1];
    if (index % SCHOOL_DAYS_APART !== SCHOOL_DAYS_APART - 2 || !nextDay) return;
    const number = Math.ceil(index / SCHOOL_DAYS_APART);
    const file = readResults(
      rooms.map((room) => resultsOf(sample, room, givenOn, number)),
      `${nextDay}T19:30:00Z`,
    );
    at(nextDay, '15:50', () => applyImport(requireDb(), file, answersFor(sample, rooms, number), ''));
  });

  const match = ask('exam-remembered:list').classes[0]?.live.at(-1);
  if (match && sample.size === 'looking') {
    ask('exam-remembered:retire', { linkId: match.linkId, reason: 'I chose the wrong child in a hurry' });
  }
}

const examId = (room: SampleClass, number: number) => `${room.id}-${number}`;
const studentId = (place: number) => `s-${place}`;

function resultsOf({ random, year }: Sample, room: SampleClass, givenOn: string, number: number): GivenClass {
  return {
    id: room.id,
    name: `${room.name} exams`,
    term: year.label,
    students: room.children.map((child, place) => ({
      id: studentId(place),
      name: `${child.first_name} ${child.last_name}`,
    })),
    exams: [
      {
        id: examId(room, number),
        title: `Unit ${number} exam`,
        givenOn,
        results: room.children.map(() => (random.chance(4) ? null : `${random.whole(36, 80) / 2}`)),
      },
    ],
  };
}

/** Answers every question of an import. Only the first import asks about classes and children: later ones remember them. */
function answersFor({ ask }: Sample, rooms: readonly SampleClass[], number: number) {
  return {
    classes: rooms.map(({ id }) => ({ examClassId: id, sectionId: id })),
    students: rooms.flatMap(({ id: examClassId, children }) =>
      children.map((child, place) => ({
        examClassId,
        examStudentId: studentId(place),
        studentId: child.id,
      })),
    ),
    exams: rooms.map((room) => {
      const subjectId = room.subjects[0]?.id ?? '';
      const { categories } = ask('grade:config', { subjectId }).config;
      return { examId: examId(room, number), subjectId, categoryId: categories.at(-1)?.id ?? null };
    }),
    useFile: [],
  };
}
