/*
 * Runs the preset functions against a new test database in each test. The first test follows one
 * class and the lengths shared by all classes through saving, refusals, a closed year and a
 * removal. The second seeds twice over a name that is already taken.
 */
import { expect, it } from 'vitest';
import { classroom, testDatabase } from '../db/testing';
import { closeYear, createSection } from '../db/year';
import { listPresets, removePreset, savePreset, seedPresets } from './presets';

it('a class has its own lengths beside those of every class, and a known name gets a new length', () => {
  const db = testDatabase();
  const { yearId, sectionId } = classroom(db);
  const other = createSection(db, { yearId, name: 'Room 13', gradeLevel: '4', isHomeroom: true }).id;
  const named = (section?: string) => listPresets(db, section).map(({ name, seconds }) => [name, seconds]);

  const cleanUp = savePreset(db, { name: '  Clean-up ', seconds: 180, sectionId });
  savePreset(db, { name: 'Clean-up', seconds: 60 });
  savePreset(db, { name: 'Snack', seconds: 600, sectionId: other });
  savePreset(db, { name: 'Clean-up', seconds: 90 });
  // The comparison includes the id and the sort, so this save must have updated the first row, not
  // replaced it. That row keeps sort 0 and stays ahead of the shared one, which has sort 1.
  expect(savePreset(db, { name: 'Clean-up', seconds: 240, sectionId })).toEqual({ ...cleanUp, seconds: 240 });
  expect(named(sectionId)).toEqual([
    ['Clean-up', 240],
    ['Clean-up', 90],
  ]);
  expect(named()).toEqual([['Clean-up', 90]]);

  const save = (name: string, seconds: number) => () => savePreset(db, { name, seconds, sectionId });
  expect(save(' ', 60)).toThrow('A preset needs a name.');
  for (const seconds of [0, 1.5, 36_001])
    expect(save('Long', seconds)).toThrow('A preset runs between one second and ten hours.');
  // The year is closed only now, because the saves above need it open. Removing a preset does not
  // check the year.
  closeYear(db, yearId);
  expect(save('Late', 60)).toThrow('is closed');
  removePreset(db, cleanUp.id);
  expect(named(sectionId)).toEqual([['Clean-up', 90]]);
});

it('offers the usual lengths to every class, without touching one that is there', () => {
  const db = testDatabase();
  savePreset(db, { name: '5 minutes', seconds: 299 });
  expect([seedPresets(db), seedPresets(db)]).toEqual([3, 0]);
  // Seeding uses the place in the default list as the sort. “2 minutes” therefore shares 0 with
  // the row saved first and wins by name, and 1 stays unused because “5 minutes” was skipped.
  expect(listPresets(db).map(({ seconds, sort }) => [sort, seconds])).toEqual([
    [0, 120],
    [0, 299],
    [2, 600],
    [3, 900],
  ]);
});
