import { expect, it } from 'vitest';
import { insertRow } from '../../../main/db/testing';
import { gradebookPrintData, gradeSummaryData } from '../../../main/gradebook/pages';
import { testGradebook } from '../../../main/gradebook/testing';
import { linesOf } from '../../testing/paper';
import { GradebookPrint, GradeSummary } from './gradebook';

it('prints the class with every kind of cell, and a blank one empty', () => {
  const { db, sectionId, subjectId, periodId, assign, score } = testGradebook();
  score(assign('Quiz', 10), 9.5, 'missing', 'not-assessed');
  score(assign('Bonus', 0), 1, 'excused');
  const lines = linesOf(<GradebookPrint {...gradebookPrintData(db, sectionId, subjectId, periodId)} />);
  expect(lines[0]).toBe('Math — Room 12');
  expect(lines.slice(2, 7)).toEqual([
    'Student|Quiz10|Bonusextra|Grade|',
    'Ana Ana Alvarez|9.50|1|105.0 A|',
    'Benny Benjamin Brooks|M|Ex|0.0 F|',
    'Chloe Chloe Chen|—||—|',
    'Dev Dev Desai|||—|',
  ]);
});

it('continues a wide class below, with all columns once and the grade at the end', () => {
  const { db, sectionId, subjectId, periodId, assign } = testGradebook();
  const names = Array.from({ length: 25 }, (_, index) => `Work ${index}`);
  for (const name of names) assign(name, 10);
  const heads = linesOf(<GradebookPrint {...gradebookPrintData(db, sectionId, subjectId, periodId)} />)
    .filter((line) => line.startsWith('Student'))
    .map((line) => line.split('|').slice(1, -1));
  expect(heads.map((columns) => columns.length)).toEqual([9, 8, 9]);
  expect(heads.flat()).toEqual([...names.map((name) => `${name}10`), 'Grade']);
});

it('prints one child with the categories that have an average, and no subject that was never opened', () => {
  const { db, studentIds, yearId, sectionId, periodId, assign, score } = testGradebook();
  insertRow(db, 'subject', { section_id: sectionId, name: 'Music' });
  score(assign('Quiz', 10), 9.5);
  score(assign('Essay', 20), 'missing');
  assign('Lab', 5);
  const [ana, , chloe] = studentIds;
  const lines = linesOf(<GradeSummary {...gradeSummaryData(db, ana, yearId, periodId)} />);
  expect([lines[0], ...lines.slice(2, 10)]).toEqual([
    'Ana — grade detail',
    'Math · Room 12',
    '31.7 (F)',
    'Category|Average|',
    'All work |31.7|',
    'Assignment|Due|Score|',
    'Quiz|2026-09-10|9.50 / 10|',
    'Essay|2026-09-10|missing|',
    'Lab|2026-09-10||',
  ]);
  expect(lines.join()).not.toContain('Music');
  const blank = linesOf(<GradeSummary {...gradeSummaryData(db, chloe, yearId, periodId)} />);
  expect(blank).toContain('No grade yet');
  expect(blank.join()).not.toContain('Category');
  expect(linesOf(<GradeSummary {...gradeSummaryData(db, 'nobody', yearId, '')} />)).toContain(
    'No subjects for this student.',
  );
});

it.each([GradebookPrint, GradeSummary])('says so when there is nothing to print', (Template) => {
  expect(linesOf(<Template payload={{}} params={{}} />)).toEqual([
    'Nothing to print: no grade data was provided for this document.',
  ]);
});
