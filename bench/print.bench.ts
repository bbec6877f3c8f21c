/*
 * Builds one made-up class set in memory and has it printed as a single job. The figure is
 * therefore the time of the whole class, not of one child.
 */
import type { StudentGrades } from '#shared/gradebook/print';
import type { Figure } from './figure';
import { measurePaper } from './paper';

const COPIES = 30;

/**
 * Four subjects with four assignments each make 16 assignments on a child's paper, and 480 in the
 * set of 30. The grades are given as text, so none is computed here.
 */
const GRD: StudentGrades = {
  subjects: ['Math', 'ELA', 'Science', 'Social Studies'].map((subjectName) => ({
    subjectName,
    sectionName: 'Room 12',
    grade: '91.5',
    label: 'A',
    categories: ['Homework', 'Tests'].map((name) => ({ name, value: '91.5', dropped: 1 })),
    assignments: Array.from({ length: 4 }, (_, index) => ({
      name: `Quiz ${index + 1}`,
      dueDate: '2026-10-05',
      pointsPossible: 1000,
      earned: 950,
      status: null,
    })),
  })),
};

/**
 * The copies share one `GRD` object and differ only in the name, from `Child 0` to `Child 29`.
 */
const classSet = {
  templateId: 'grade-summary',
  params: { periodLabel: 'Q1', generatedOn: '2026-11-02' },
  copies: Array.from({ length: COPIES }, (_, index) => ({
    payload: { 'ID-GN': { goesBy: `Child ${index}`, listPlace: null }, GRD },
  })),
};

/** Measures a paper for each child of a class, without the time to read their data. */
export default async function printing(): Promise<Figure[]> {
  return [
    await measurePaper(`A class set of ${COPIES} as one PDF`, (engine) =>
      engine.renderAndDeliver(classSet, { kind: 'preview' }),
    ),
  ];
}
