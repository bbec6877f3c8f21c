import { activeYear, listPeriods, listSections } from '../main/db/year';
import { batchRoster, runBatch } from '../main/documents/batch';
import { reportCardData } from '../main/documents/student-papers';
import { legalNamesInYear } from '../main/roster';
import { requireBlobs } from '../main/state';
import { openSample } from '../sample';
import type { Figure } from './figure';
import { measurePaper } from './paper';

const COPIES = 30;

/** The report cards of a class on the last day of the year. */
export default async function documents(): Promise<Figure[]> {
  const { db, close } = openSample({ size: 'measuring' });
  const yearId = activeYear(db)?.id ?? '';
  const sectionId = listSections(db, yearId)[0]?.id ?? '';
  const gradingPeriodId = listPeriods(db, yearId).at(-1)?.id ?? '';
  const students = batchRoster(db, sectionId).slice(0, COPIES);
  const ids = students.map(({ studentId }) => studentId);
  const nameOf = legalNamesInYear(db, yearId, ids);
  const run = { templateId: 'report-card', output: 'combined', students, saveToStudentFile: false } as const;
  const figure = await measurePaper(`${COPIES} report cards as one PDF, with their data read`, (engine) =>
    runBatch(db, requireBlobs(), engine, run, (studentId) =>
      reportCardData(db, { studentId, yearId, gradingPeriodId, sectionId, nameOf }),
    ),
  );
  close();
  return [figure];
}
