import type { TemplateId } from '#shared/print/templates';
import type { Db } from '../../main/db/sql';
import type { DocumentParams } from '../../main/print';
import { registry } from '../../main/print/catalogue';

export const TEMPLATES = registry.list().map(({ templateId }) => templateId as TemplateId);

/** Everything that any paper of the sample class can be asked for by, about one child wherever it is about one. */
export function paperParams(db: Db, studentId: string): DocumentParams {
  const one = (query: string) => db.prepare(query).pluck().get({ studentId }) as string;
  return {
    studentId,
    yearId: one('SELECT id FROM school_year'),
    sectionId: one('SELECT id FROM section'),
    subjectId: one('SELECT id FROM subject'),
    gradingPeriodId: one('SELECT id FROM grading_period ORDER BY start_date'),
    from: one('SELECT start_date FROM school_year'),
    to: one('SELECT end_date FROM school_year'),
    asOf: '2026-10-14',
    week: '6',
    toWeek: '8',
    certificateTitle: 'Reader of the month',
    certificateReason: 'Read eleven books.',
    entryId: one(
      `SELECT id FROM behavior_entry
       ORDER BY id IN (SELECT entry_id FROM behavior_entry_student WHERE student_id = :studentId) DESC, rowid`,
    ),
    appointmentId: one('SELECT id FROM conference_appointment ORDER BY student_id = :studentId DESC, rowid'),
    roundId: one('SELECT id FROM conference_round'),
    groupSetId: one('SELECT id FROM group_set'),
    chartId: one('SELECT id FROM seating_chart'),
    formId: one('SELECT id FROM form'),
    collectionId: one('SELECT id FROM money_collection'),
    depositId: one('SELECT id FROM money_deposit'),
  };
}
