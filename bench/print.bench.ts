import { performance } from 'node:perf_hooks';
import { fileURLToPath } from 'node:url';
import type { StudentGrades } from '#shared/gradebook/print';
import { PrintEngine } from '../main/print/engine';
import { openRealPaper } from '../main/print/testing/window';
import type { Window } from '../platform/types';
import { type Figure, middle } from './figure';

const COPIES = 30;
const ROUNDS = 9;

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

const classSet = {
  templateId: 'grade-summary',
  params: { periodLabel: 'Q1', generatedOn: '2026-11-02' },
  copies: Array.from({ length: COPIES }, (_, index) => ({ payload: { 'ID-GN': `Child ${index}`, GRD } })),
};

/** From the request to the PDF, beside the part of it in which the browser turns the finished page into that PDF. */
export default async function printing(): Promise<Figure[]> {
  const paper = openRealPaper(fileURLToPath(new URL('../..', import.meta.url)));
  const [whole, browserAlone]: [number[], number[]] = [[], []];
  const timed = (window: Window): Window => {
    const { printToPDF } = window;
    window.printToPDF = async (options) => {
      const start = performance.now();
      const pdf = await printToPDF.call(window, options);
      browserAlone.push(performance.now() - start);
      return pdf;
    };
    return window;
  };
  const engine = new PrintEngine({
    ...paper.needs,
    createHiddenWindow: () => timed(paper.needs.createHiddenWindow()),
  });
  for (let round = 0; round < ROUNDS; round += 1) {
    const start = performance.now();
    await engine.renderAndDeliver(classSet, { kind: 'preview' });
    whole.push(performance.now() - start);
  }
  await paper.close();
  return [
    {
      what: `A class set of ${COPIES} as one PDF`,
      value: middle(whole),
      yardstick: { what: 'finished page to PDF', value: middle(browserAlone) },
      mark: { times: 2 },
    },
  ];
}
