import { randomUUID } from 'node:crypto';
import { describe, expect, it } from 'vitest';
import { frac } from '#shared/grades/fraction';
import { type Average, NO_AVERAGE } from '#shared/grades/math';
import { studentAcademics, trendOf } from './academics';
import { createCategory, listCategories, updateSubjectConfig } from './store';
import { mergedRecordOf, testGradebook } from './testing';

const percents = (summary: ReturnType<typeof studentAcademics>) => {
  const [subject] = summary.subjects;
  return [subject?.previous, subject?.current, subject?.yearToDate].map(
    (grade) => grade?.percentText ?? null,
  );
};

it('compares a period with the one before it by date, and averages the year over graded periods', () => {
  const { db, yearId, periodId, studentIds, assign, score, addPeriod } = testGradebook();
  // Added after Q1, but with earlier dates.
  const summer = addPeriod('Summer', '2026-08-01', '2026-08-31');
  const later = addPeriod('Q2', '2026-11-15', '2027-01-31');
  score(assign('Reading', 100, { gradingPeriodId: summer }), 88);
  score(assign('Quiz', 100), 92);

  const summary = studentAcademics(db, studentIds[0], yearId, periodId);
  expect(percents(summary)).toEqual(['88.0', '92.0', '90.0']);
  expect(summary.subjects[0]?.trend).toBe('up');
  expect(
    summary.subjects[0]?.periodSeries.map((period) => [period.label, period.rendered.percentText]),
  ).toEqual([
    ['Summer', '88.0'],
    ['Q1', '92.0'],
    ['Q2', null],
  ]);
  expect(percents(studentAcademics(db, studentIds[0], yearId, summer))).toEqual([null, '88.0', '90.0']);
  expect(percents(studentAcademics(db, studentIds[0], yearId, later))).toEqual(['92.0', null, '90.0']);

  const wholeYear = studentAcademics(db, studentIds[0], yearId, '');
  expect(percents(wholeYear)).toEqual([null, null, '90.0']);
  expect(wholeYear.subjects[0]?.assignments.map((line) => line.name)).toEqual(['Quiz', 'Reading']);
});

it('shows what each category counts for', () => {
  const { db, yearId, periodId, subjectId, studentIds, assign, score } = testGradebook();
  const [first] = listCategories(db, subjectId);
  const tests = createCategory(db, subjectId, { name: 'Tests', weight: 20_000 });
  createCategory(db, subjectId, { name: 'Projects', weight: 5000 });
  score(assign('Homework', 10, { categoryId: first?.id ?? '' }), 9);
  score(assign('Test', 10, { categoryId: tests.id }), 6);
  const categories = () =>
    studentAcademics(db, studentIds[0], yearId, periodId).subjects[0]?.categories.map((line) => [
      line.name,
      line.rendered.percentText,
      line.appliedWeightPercent,
    ]);
  expect(categories()).toEqual([
    ['All work', '90.0', '33.3'],
    ['Tests', '60.0', '66.7'],
    ['Projects', null, null],
  ]);

  updateSubjectConfig(db, subjectId, { mode: 'total-points' });
  score(assign('Loose work', 10), 3);
  expect(categories()).toEqual([
    ['All work', '90.0', null],
    ['Tests', '60.0', null],
    ['Uncategorised', '30.0', null],
  ]);
});

describe('a subject without a grading setup', () => {
  it('has no line, while its class is listed, and any other failure is one', () => {
    const { db, yearId, periodId, sectionId, studentIds } = testGradebook();
    db.prepare(
      `INSERT INTO subject (id, section_id, name, created_at, updated_at) VALUES (?, ?, 'Never opened', '', '')`,
    ).run(randomUUID(), sectionId);
    const summary = studentAcademics(db, studentIds[0], yearId, periodId);
    expect(summary.subjects.map((subject) => subject.subjectName)).toEqual(['Math']);
    expect(summary.sections).toEqual([{ id: sectionId, name: 'Room 12' }]);

    db.exec('ALTER TABLE scale_band RENAME TO misplaced');
    expect(() => studentAcademics(db, studentIds[0], yearId, periodId)).toThrow();
  });
});

it('is the same for a merged record as for the one that survived', () => {
  const { db, yearId, periodId, studentIds, assign, score } = testGradebook();
  const twin = mergedRecordOf(db, studentIds[0]);
  score(assign('Quiz', 10), 9);
  const { subjects } = studentAcademics(db, twin, yearId, periodId);
  expect(subjects).toEqual(studentAcademics(db, studentIds[0], yearId, periodId).subjects);
  expect(subjects).toHaveLength(1);
});

it('sees a trend that rounding hides', () => {
  const percent = (hundredths: number): Average => ({ present: true, value: frac(hundredths, 10_000) });
  expect(trendOf(percent(8504), percent(8496))).toBe('up');
  expect(trendOf(percent(8496), percent(8504))).toBe('down');
  expect(trendOf(percent(8500), percent(8500))).toBe('flat');
  expect(trendOf(percent(8500), NO_AVERAGE)).toBeNull();
});
