import type {
  ClassPlan,
  ExamPlan,
  ImportPlan,
  ResultRow,
  ResultVerdict,
  StudentPlan,
  UseFile,
} from '#shared/exam-import/plan';
import {
  BLANK,
  type CellValue,
  cellWord,
  changedByYou,
  DID_NOT_SIT,
  dateKept,
  gradebookKeeps,
  NOT_FINISHED,
  points,
  quoted,
  readableDate,
  readableInstant,
  renamedByYou,
  waitingForMarking,
  worthChangedByYou,
} from '#shared/exam-import/sentences';
import { toldApart } from './offers';

/** In the order in which the screen shows them. */
const HEADINGS = {
  older: 'This file is older than the last one brought in',
  recognised: 'Recognised for the first time',
  'not-recognised': 'Not recognised — nothing is written for them',
  'new-exams': 'New in the gradebook',
  written: 'Scores that will be written',
  'exam-changes': 'What the file changes about an exam already in',
  'waiting-for-marking': 'Waiting for marking — left blank',
  'not-finished': 'Has not finished — left blank',
  'did-not-sit': 'Did not sit — left blank, never marked missing',
  'cannot-hold': 'Cannot be held — left blank',
  'changed-by-you': 'Changed by you since the last import — yours stays unless you choose the file’s',
  removed: 'Removed by you earlier — not brought back',
  'cannot-come-in': 'Exams that cannot come in yet',
  'left-for-later': 'Left for later',
  'no-longer-here': 'Not written for these students',
  unchanged: 'Unchanged',
} as const;

type GroupId = keyof typeof HEADINGS;

export interface PreviewGroup {
  id: GroupId;
  heading: string;
  items: PreviewItem[];
}

export interface PreviewItem {
  key: string;
  text: string;
  /** A check box to use the file's value instead of the teacher's. */
  choice?: { decision: UseFile; chosen: boolean; label: string };
}

interface Line extends PreviewItem {
  group: GroupId;
}

const line = (group: GroupId, key: string, text: string, choice?: PreviewItem['choice']): Line[] => [
  { group, key, text, ...(choice && { choice }) },
];

/** Lists what the import would do with each student, exam and score, grouped by what happens. */
export function previewGroups(plan: ImportPlan): PreviewGroup[] {
  const groups = new Map<GroupId, PreviewItem[]>();
  const titles = titlesOf(plan);
  for (const { group, ...item } of plan.classes.flatMap((examClass) =>
    linesOfClass(examClass, plan.madeAt, titles),
  )) {
    const items = groups.get(group);
    if (items) items.push(item);
    else groups.set(group, [item]);
  }
  return (Object.keys(HEADINGS) as GroupId[]).flatMap((id) => {
    const items = groups.get(id);
    return items ? [{ id, heading: HEADINGS[id], items }] : [];
  });
}

/** Returns the exam's name in the gradebook, as it is now or will be after the import. */
const nameOf = ({ outcome, title }: ExamPlan) =>
  outcome.kind === 'linked' || outcome.kind === 'removed' ? outcome.assignmentName : title;

type Titles = ReadonlyMap<string, string>;

/** Returns a different title for each exam, by exam id. */
function titlesOf({ classes }: ImportPlan): Titles {
  const exams = classes.flatMap((examClass) => examClass.exams);
  const titles = toldApart(exams.map((exam) => ({ name: quoted(nameOf(exam)), givenOn: exam.givenOn })));
  return new Map(exams.map(({ examId }, index) => [examId, titles[index] ?? '']));
}

function linesOfClass(examClass: ClassPlan, madeAt: string, titles: Titles): Line[] {
  const { examClassId, name, older, outcome, students, exams } = examClass;
  const age = older
    ? line(
        'older',
        `older:${examClassId}`,
        `This file was made ${readableInstant(madeAt)}; the newest one already brought in for ${name} was made ${readableInstant(older.newestMadeAt)}. Its scores may be out of date — anything you changed by hand stays yours either way.`,
      )
    : [];
  if (outcome.kind !== 'tied') return age;
  return [
    ...age,
    ...students.flatMap((student) => lineOfStudent(`${examClassId}:${student.examStudentId}`, student)),
    ...exams.flatMap((exam) =>
      linesOfExam(`${examClassId}:${exam.examId}`, exam, titles.get(exam.examId) ?? ''),
    ),
  ];
}

function lineOfStudent(key: string, { fileName, outcome }: StudentPlan): Line[] {
  switch (outcome.kind) {
    case 'matched-now':
      return line('recognised', key, `${fileName} is ${outcome.studentName}.`);
    case 'left-out':
      return line('not-recognised', key, `${fileName} — left out this time.`);
    case 'match-needed':
    case 'refused':
      return line('not-recognised', key, `${fileName} — waiting for you to say who they are.`);
    case 'not-in-class':
    case 'shared':
      return line('no-longer-here', key, outcome.sentence);
    // The card of the class shows how many students are already known.
    case 'recognised':
      return [];
  }
}

function linesOfExam(key: string, exam: ExamPlan, title: string): Line[] {
  const { outcome, results, givenOn } = exam;
  const name = nameOf(exam);
  const plain = quoted(name);
  /**
   * The sentences of the main process contain only the exam's name, which two exams can share. This replaces the name with
   * `title`, unless the sentence contains the day already.
   */
  const said = (sentence: string) =>
    sentence.includes(readableDate(givenOn)) ? sentence : sentence.replace(plain, () => title);
  const withResults = (first: Line[]) => [
    ...first,
    ...results.flatMap((row) => linesOfResult(`${key}:${row.examStudentId}`, title, exam.examId, row)),
  ];
  switch (outcome.kind) {
    case 'removed':
      return line('removed', key, said(outcome.sentence));
    case 'cannot':
      return line('cannot-come-in', key, said(outcome.sentence));
    case 'nothing-to-bring':
      return [
        ...line('cannot-come-in', key, said(outcome.sentence)),
        ...results
          .filter(({ studentId }) => studentId !== null)
          .flatMap((row) => lineOfReason(`${key}:${row.examStudentId}`, title, row, BLANK)),
      ];
    case 'new': {
      const place = [outcome.subjectName, outcome.categoryName, outcome.periodLabel].filter(Boolean);
      const given = title === plain ? `${title}, given ${readableDate(givenOn)}` : title;
      const text = `${given}, out of ${exam.worthText} — ${place.join(', ')}.`;
      return withResults(line('new-exams', key, text));
    }
    case 'not-yet':
      return withResults(line('left-for-later', key, `${title} — offered again next time.`));
    case 'placement-needed':
      return withResults(outcome.refusal === null ? [] : line('cannot-come-in', key, said(outcome.refusal)));
    case 'linked':
      return withResults([
        ...lineOfWorth(`${key}:worth`, title, exam),
        ...(exam.dateKept
          ? line('exam-changes', `${key}:date`, dateKept(name, exam.dateKept.file, exam.dateKept.kept))
          : []),
        ...lineOfName(`${key}:name`, title, exam),
      ]);
  }
}

function lineOfWorth(key: string, title: string, { examId, worth }: ExamPlan): Line[] {
  if (worth?.kind === 'change') {
    const text = `${title} is now out of ${points(worth.to)}, was ${points(worth.from)}; its scores change with it.`;
    return line('exam-changes', key, text);
  }
  if (worth?.kind !== 'changed-by-you') return [];
  return line('changed-by-you', key, `${title}: ${worthChangedByYou(worth.yours, worth.file)}`, {
    decision: { examId, what: 'worth' },
    chosen: worth.useFile,
    label: theFilesPoints(worth.file),
  });
}

function lineOfName(key: string, title: string, { examId, name }: ExamPlan): Line[] {
  if (name?.kind === 'rename') {
    const text = `${title} is renamed ${quoted(name.to)}, as the file now calls it.`;
    return line('exam-changes', key, text);
  }
  if (name?.kind === 'cannot-follow') return line('exam-changes', key, name.sentence);
  if (name?.kind !== 'changed-by-you') return [];
  const choice = {
    decision: { examId, what: 'name' } as const,
    chosen: name.useFile,
    label: 'Use the file’s name',
  };
  return line(
    'changed-by-you',
    key,
    renamedByYou(name.yours, name.file),
    name.canFollow ? choice : undefined,
  );
}

const theFilesPoints = (hundredths: number) => `Use the file’s ${points(hundredths)}`;

function linesOfResult(key: string, title: string, examId: string, row: ResultRow): Line[] {
  const { examStudentId, outcome } = row;
  const at = `${title} · ${who(row)}`;
  switch (outcome.kind) {
    case 'write':
      return line('written', key, `${at}: ${cellWord(outcome.from)} → ${points(outcome.to)}`);
    case 'unchanged':
      return line('unchanged', key, `${at}: ${points(outcome.value)}`);
    case 'kept':
      return lineOfReason(key, title, row, outcome.keeps);
    case 'changed-by-you': {
      const { yours, file, importedBefore, useFile } = outcome;
      return line('changed-by-you', key, `${at}: ${changedByYou(yours, file, importedBefore)}`, {
        decision: { examId, what: 'score', examStudentId },
        chosen: useFile,
        label: theFilesPoints(file),
      });
    }
    case 'no-child':
    case 'no-exam':
      return [];
  }
}

/** Says why a result is not written, and what the gradebook keeps instead. */
function lineOfReason(key: string, title: string, row: ResultRow, keeps: CellValue): Line[] {
  const { verdict } = row;
  if (verdict.kind === 'whole') return [];
  const text = [`${title} · ${who(row)}: ${reasonOf(verdict)}`, gradebookKeeps(keeps)]
    .filter(Boolean)
    .join(' ');
  return line(verdict.kind, key, text);
}

function reasonOf(verdict: Exclude<ResultVerdict, { kind: 'whole' }>): string {
  switch (verdict.kind) {
    case 'waiting-for-marking':
      return waitingForMarking(verdict.pending);
    case 'not-finished':
      return NOT_FINISHED;
    case 'did-not-sit':
      return DID_NOT_SIT;
    case 'cannot-hold':
      return verdict.sentence;
  }
}

/** Returns the student's name in the gradebook, and also the one in the file if it differs. */
function who({ studentName, fileName }: ResultRow): string {
  return studentName === null || studentName === fileName
    ? fileName
    : `${studentName} (${fileName} in the file)`;
}
