import type { Assignment, GradeGridData } from '#shared/gradebook/replies';
import {
  type AssignmentColumnStats,
  assignmentStats,
  BLANK_SCORE,
  periodGrade,
  type Score,
  type ScoreStatus,
  type SubjectGradeConfig,
} from '#shared/grades/math';
import {
  assignmentEntryMode,
  BLANK_GRADE,
  type DisplayScale,
  type RenderedGrade,
  renderGrade,
} from '#shared/grades/scales';
import { formatHundredths } from '#shared/grades/units';
import { displayNames } from '#shared/roster/names';

/**
 * The scores of one subject in one grading period, as the grid shows them. A sheet never changes: a new score makes a new
 * sheet, which shares all other rows with the old one. So only the changed rows are rendered again.
 */
export interface Sheet {
  readonly scale: DisplayScale;
  readonly config: SubjectGradeConfig;
  readonly columns: readonly Column[];
  readonly rows: readonly Row[];
  /** The class average of each column, as text. */
  readonly averages: readonly string[];
}

export interface Column {
  readonly assignment: Assignment;
  /** Whether the column takes marks, not points. */
  readonly takesMarks: boolean;
}

export interface Row {
  readonly student: GradeGridData['students'][number];
  /** Differs from the name of any other child in the class. */
  readonly name: string;
  /** One for each column. */
  readonly scores: readonly Score[];
  readonly grade: RenderedGrade;
}

export interface CellId {
  readonly assignmentId: string;
  readonly studentId: string;
}

export type CellScore = CellId & Score;

export const cellKey = ({ assignmentId, studentId }: CellId) => `${assignmentId} ${studentId}`;

export function openSheet(data: GradeGridData): Sheet {
  const { scale, config, students, assignments, cells } = data;
  const stored = new Map(students.map(({ id }) => [id, new Map<string, Score>()]));
  for (const { studentId, assignmentId, earned, status, late } of cells)
    stored.get(studentId)?.set(assignmentId, { earned, status, late });
  const columns = assignments.map((assignment) => columnOf(assignment, scale));
  const grades = new Map(data.studentGrades.map(({ studentId, rendered }) => [studentId, rendered]));
  const names = displayNames(students);
  const rows = students.map((student) => {
    const scores = assignments.map(({ id }) => stored.get(student.id)?.get(id) ?? BLANK_SCORE);
    return {
      student,
      name: names.get(student.id) ?? '',
      scores,
      grade: grades.get(student.id) ?? BLANK_GRADE,
    };
  });
  return { scale, config, columns, rows, averages: data.assignmentStats.map(averageText) };
}

const columnOf = (assignment: Assignment, scale: DisplayScale): Column => ({
  assignment,
  takesMarks: assignmentEntryMode(assignment.points_possible, scale) === 'mark',
});

/** Returns the sheet with an empty column for a new assignment at the end. */
export function withAssignment(sheet: Sheet, assignment: Assignment): Sheet {
  return {
    ...sheet,
    columns: [...sheet.columns, columnOf(assignment, sheet.scale)],
    rows: sheet.rows.map((row) => ({ ...row, scores: [...row.scores, BLANK_SCORE] })),
    averages: [...sheet.averages, '—'],
  };
}

export function withoutAssignment(sheet: Sheet, assignmentId: string): Sheet {
  const gone = sheet.columns.findIndex(({ assignment }) => assignment.id === assignmentId);
  if (gone < 0) return sheet;
  const left = { ...sheet, columns: sheet.columns.toSpliced(gone, 1) };
  return {
    ...left,
    rows: sheet.rows.map((row) => {
      const scores = row.scores.toSpliced(gone, 1);
      return { ...row, scores, grade: gradeOf(scores, left) };
    }),
    averages: sheet.averages.toSpliced(gone, 1),
  };
}

/** Ignores cells that are not on the sheet. */
export function withScores(sheet: Sheet, cells: readonly CellScore[]): Sheet {
  const rows = [...sheet.rows];
  const changedRows = new Map<number, Score[]>();
  const changedColumns = new Set<number>();
  for (const { earned, status, late, ...id } of cells) {
    const place = placeOf(sheet, id);
    if (!place) continue;
    const scores = changedRows.get(place.row) ?? [...(rows[place.row] as Row).scores];
    scores[place.column] = { earned, status, late };
    changedRows.set(place.row, scores);
    changedColumns.add(place.column);
  }
  for (const [row, scores] of changedRows) {
    rows[row] = { ...(rows[row] as Row), scores, grade: gradeOf(scores, sheet) };
  }
  const changed = { ...sheet, rows };
  return {
    ...changed,
    averages: sheet.averages.map((average, column) =>
      changedColumns.has(column) ? averageOf(column, changed) : average,
    ),
  };
}

export function scoreOf(sheet: Sheet, id: CellId): Score | undefined {
  const place = placeOf(sheet, id);
  return place && sheet.rows[place.row]?.scores[place.column];
}

function placeOf({ rows, columns }: Sheet, { studentId, assignmentId }: CellId) {
  const row = rows.findIndex(({ student }) => student.id === studentId);
  const column = columns.findIndex(({ assignment }) => assignment.id === assignmentId);
  return row < 0 || column < 0 ? undefined : { row, column };
}

function gradeOf(scores: readonly Score[], { columns, config, scale }: Sheet): RenderedGrade {
  const scored = columns.map(({ assignment }, column) => ({
    assignment: {
      id: assignment.id,
      categoryId: assignment.category_id,
      pointsPossible: assignment.points_possible,
    },
    score: scores[column] ?? BLANK_SCORE,
  }));
  return renderGrade(periodGrade(scored, config).grade, scale);
}

function averageOf(column: number, { columns, rows, config }: Sheet): string {
  const { assignment } = columns[column] as Column;
  const cells = rows.map(({ scores }) => ({
    ...(scores[column] ?? BLANK_SCORE),
    assignmentId: assignment.id,
  }));
  return averageText(assignmentStats(assignment, cells, config.missingCountsAsZero));
}

const averageText = ({ averagePercent }: Pick<AssignmentColumnStats, 'averagePercent'>): string =>
  averagePercent === null ? '—' : `${Math.floor((averagePercent + 50) / 100)}%`;

interface CellLook {
  text: string;
  marking?: 'missing' | 'status' | 'low' | 'unsaved';
  /** What a screen reader says, if the text alone is not clear enough. */
  spoken?: string;
}

/** The letters that give a cell a status, either as a single key or typed into the open cell. */
export const STATUS_KEYS: ReadonlyMap<string, ScoreStatus> = new Map([
  ['m', 'missing'],
  ['x', 'excused'],
  ['n', 'not-assessed'],
]);

/** The status as part of a sentence. */
export const STATUS_WORDS: Record<ScoreStatus, string> = {
  missing: 'missing',
  excused: 'excused',
  'not-assessed': 'not assessed',
};

const STATUS_LOOKS: Record<ScoreStatus, CellLook> = {
  missing: { text: 'M', marking: 'missing', spoken: STATUS_WORDS.missing },
  excused: { text: 'Ex', marking: 'status', spoken: `Ex, ${STATUS_WORDS.excused}` },
  'not-assessed': { text: '—', marking: 'status', spoken: STATUS_WORDS['not-assessed'] },
};

/** An unsaved entry stays visible until the cell gets another value. */
export const unsavedLook = ({ text }: { text: string }): CellLook => ({
  text,
  marking: 'unsaved',
  spoken: `${text || 'empty'}, not saved`,
});

/** Returns what the teacher would type into the cell to enter this score. */
export function asTyped(score: CellId & Partial<Score>, sheet: Sheet | undefined): string {
  const { earned = null, status = null, assignmentId } = score;
  if (status) return [...STATUS_KEYS].find(([, gives]) => gives === status)?.[0] ?? '';
  const column = sheet?.columns.find(({ assignment }) => assignment.id === assignmentId);
  if (earned === null) return '';
  return sheet && column
    ? lookOf({ earned, status: null, late: false }, column, sheet.scale).text
    : formatHundredths(earned);
}

export function lookOf({ earned, status }: Score, column: Column, scale: DisplayScale): CellLook {
  if (status) return STATUS_LOOKS[status];
  if (earned === null) return { text: '' };
  if (column.takesMarks) {
    const band = scale.bands.find(({ points }) => points === earned);
    return { text: band?.label ?? formatHundredths(earned) };
  }
  const possible = column.assignment.points_possible;
  const low = possible > 0 && earned * 100 < possible * 60;
  return { text: formatHundredths(earned), ...(low && { marking: 'low' }) };
}
