import { expect, it } from 'vitest';
import {
  correctedCopyLine,
  divergence,
  issuanceChain,
  issueGrade,
  issuePeriodForStudent,
  latestIssuance,
  reissue,
} from './issuance';
import { ensureSubjectConfig, writeScale } from './store';
import { mergedRecordOf, testGradebook } from './testing';

it('keeps what the family received, and says when the grade has moved since', () => {
  const { db, yearId, periodId, subjectId, studentIds, assign, score } = testGradebook();
  const [studentId] = studentIds;
  const quiz = assign('Quiz', 100);
  const badge = () => divergence(db, studentId, subjectId, periodId);
  expect(badge()).toEqual({ diverges: false, issued: null, live: null, issuedAt: null, label: null });

  score(quiz, 89.9);
  const record = issueGrade(db, {
    studentId,
    subjectId,
    gradingPeriodId: periodId,
    yearId,
    comment: 'Well done',
  });
  expect(record).toMatchObject({ computed_value: '89.9', scale_rendering: 'B', comment: 'Well done' });

  const cutOffAt = (minPercent: number) =>
    writeScale(db, subjectId, {
      kind: 'percent-letter',
      name: 'Softer',
      bands: [
        { label: 'A', minPercent },
        { label: 'B', minPercent: 0 },
      ],
    });
  cutOffAt(8990);
  // The percent is the same, but now it is another letter than the one that the family received.
  expect(badge()).toMatchObject({ diverges: true, issued: '89.9', live: '89.9' });
  cutOffAt(9000);
  expect(badge()).toMatchObject({ diverges: false, label: null });

  score(quiz, 91);
  expect(badge()).toMatchObject({ diverges: true, live: '91.0', label: 'differs from issued Q1 record' });
  expect(latestIssuance(db, studentId, subjectId, periodId)).toEqual(record);
  expect(() => db.prepare("UPDATE issuance_record SET comment = 'Other'").run()).toThrow('immutable');
});

it('corrects the newest copy only, and finds the chain under every id of the child', () => {
  const { db, yearId, periodId, subjectId, studentIds, assign, score } = testGradebook();
  const [studentId] = studentIds;
  const twin = mergedRecordOf(db, studentId);
  const quiz = assign('Quiz', 100);
  score(quiz, 80);
  const first = issueGrade(db, { studentId: twin, subjectId, gradingPeriodId: periodId, yearId });
  score(quiz, 85);
  const second = reissue(db, first.id, { comment: 'Recounted' });
  expect(second).toMatchObject({ student_id: twin, computed_value: '85.0', supersedes_id: first.id });
  expect(() => reissue(db, first.id)).toThrow('That record has already been corrected.');
  expect(() => reissue(db, 'nothing')).toThrow('The record being corrected no longer exists.');

  for (const id of [studentId, twin]) {
    expect(issuanceChain(db, id, subjectId, periodId)).toEqual([second, first]);
  }
  score(quiz, null);
  expect(() => reissue(db, second.id)).toThrow('A blank grade is not a zero');
});

it('issues a whole period and says why a subject was left out', () => {
  const { db, yearId, periodId, sectionId, subjectId, studentIds, assign, score } = testGradebook();
  const addSubject = (id: string, sort: number) =>
    db
      .prepare(
        `INSERT INTO subject (id, section_id, name, sort, created_at, updated_at) VALUES (?, ?, ?, ?, '', '')`,
      )
      .run(id, sectionId, id, sort);
  addSubject('art', 5);
  addSubject('music', 6);
  ensureSubjectConfig(db, 'art');
  score(assign('Quiz', 10), 9);
  const { issued, skipped } = issuePeriodForStudent(db, studentIds[0], periodId, yearId, 'card-1');
  expect(issued).toMatchObject([{ subject_id: subjectId, computed_value: '90.0', document_ref: 'card-1' }]);
  expect(skipped).toEqual([
    { subjectId: 'art', reason: expect.stringContaining('There is no grade to issue') },
    { subjectId: 'music', reason: 'That subject has no grading setup yet.' },
  ]);
});

it('dates a corrected copy from what it replaces', () => {
  const date = new Date(2025, 11, 12).toLocaleDateString(undefined, { dateStyle: 'long' });
  expect(correctedCopyLine({ issued_at: '2025-12-12T23:30:00' })).toBe(`Corrected copy — replaces ${date}`);
  expect(correctedCopyLine({ issued_at: 'last winter' })).toBe('Corrected copy — replaces last winter');
});
