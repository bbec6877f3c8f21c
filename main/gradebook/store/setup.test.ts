import { describe, expect, it } from 'vitest';
import { DEFAULT_LETTER_SCALE, DEFAULT_MARK_SCALE, InvalidScale } from '#shared/grades/scales';
import { classroom, testDatabase } from '../../db/testing';
import { closeYear, testGradebook } from '../testing';
import {
  createCategory,
  ensureSubjectConfig,
  getAssignment,
  listCategories,
  readScale,
  readSubjectConfig,
  updateAssignment,
  updateCategory,
  updateSubjectConfig,
  voidAssignment,
  writeScale,
} from '.';

describe('opening a subject for the first time', () => {
  it.each([
    ['numeric', DEFAULT_LETTER_SCALE],
    ['mark-scale', DEFAULT_MARK_SCALE],
  ])('a %s class starts on its scale, with one category for all work', (profile, scale) => {
    const db = testDatabase();
    const { subjectId } = classroom(db);
    db.prepare('UPDATE section SET grade_profile = ?').run(profile);
    expect(() => readSubjectConfig(db, subjectId)).toThrow('That subject has no grading setup yet.');
    ensureSubjectConfig(db, subjectId);
    expect(readSubjectConfig(db, subjectId)).toMatchObject({
      mode: 'weighted-categories',
      missingCountsAsZero: true,
      categories: [{ name: 'All work', weight: 10_000, dropLowest: 0 }],
    });
    expect(readScale(db, subjectId)).toEqual({ ...scale, id: expect.any(String) });

    // If the class changes later, the subject keeps its scale.
    db.prepare("UPDATE section SET grade_profile = 'numeric'").run();
    ensureSubjectConfig(db, subjectId);
    expect(readScale(db, subjectId).name).toBe(scale.name);
  });

  it('leaves nothing behind in a year that is closed', () => {
    const db = testDatabase();
    const { subjectId } = classroom(db);
    closeYear(db);
    expect(() => ensureSubjectConfig(db, subjectId)).toThrow('school year is closed');
    expect(() => readSubjectConfig(db, subjectId)).toThrow('no grading setup');
    expect(() => ensureSubjectConfig(db, 'nobody')).toThrow('That subject no longer exists.');
  });
});

it('keeps the old scale when the new one is refused', () => {
  const { db, subjectId } = testGradebook();
  const bands = [{ label: 'Pass', minPercent: 6000 }];
  expect(() => writeScale(db, subjectId, { kind: 'percent-letter', name: 'Pass', bands })).toThrow(
    InvalidScale,
  );
  expect(readScale(db, subjectId).name).toBe('Percent + letter');

  const passFail = [...bands, { label: 'Fail', minPercent: 0 }];
  expect(writeScale(db, subjectId, { kind: 'percent-letter', name: 'Pass', bands: passFail }).bands).toEqual(
    passFail,
  );
});

it('files work without a category, removed work too, when grades become weighted', () => {
  const { db, subjectId, assign } = testGradebook();
  updateSubjectConfig(db, subjectId, { mode: 'total-points' });
  const [live, removed] = [assign('Live', 10), assign('Removed', 10)];
  expect(getAssignment(db, live)?.category_id).toBeNull();
  voidAssignment(db, removed, 'Set twice');

  const { categories } = updateSubjectConfig(db, subjectId, { mode: 'weighted-categories' });
  const filed = db.prepare('SELECT DISTINCT category_id FROM assignment').pluck().all();
  expect(filed).toEqual([categories[0]?.id]);

  // The teacher can still remove the category from an assignment. It gets one again only if she chooses weighted grades
  // anew.
  updateAssignment(db, live, { categoryId: null });
  updateSubjectConfig(db, subjectId, { missingCountsAsZero: false });
  expect(getAssignment(db, live)?.category_id).toBeNull();
});

describe('categories', () => {
  it('are added at the end and corrected field by field', () => {
    const { db, subjectId } = testGradebook();
    const tests = createCategory(db, subjectId, { name: ' Tests ', weight: 1 });
    updateCategory(db, tests.id, { weight: 6000 });
    updateCategory(db, tests.id, { dropLowest: 2 });
    expect(listCategories(db, subjectId).slice(1)).toEqual([
      { id: tests.id, name: 'Tests', weight: 6000, dropLowest: 2 },
    ]);
  });

  it.each([
    [{ name: ' ' }, 'A category needs a name.'],
    [{ name: ' Tests ' }, 'This subject already has a category called “Tests”.'],
    [{ weight: 0 }, 'A category weight must be greater than zero.'],
    [{ dropLowest: -1 }, 'Drop-lowest cannot be negative.'],
  ])('refuse %j', (changes, sentence) => {
    const { db, subjectId } = testGradebook();
    createCategory(db, subjectId, { name: 'Tests', weight: 1 });
    const before = listCategories(db, subjectId);
    const given = { name: 'New', ...changes };
    expect(() => updateCategory(db, before[0]?.id ?? '', given)).toThrow(sentence);
    expect(() => createCategory(db, subjectId, { weight: 1, ...given })).toThrow(sentence);
    expect(listCategories(db, subjectId)).toEqual(before);
  });
});
