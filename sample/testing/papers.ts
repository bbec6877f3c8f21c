import type { TemplateId } from '#shared/print/templates';
import type { Db } from '../../main/db/sql';
import type { DocumentParams } from '../../main/print';
import { registry } from '../../main/print/catalogue';

export const TEMPLATES = registry.list().map(({ templateId }) => templateId as TemplateId);

/** Returns the parameters for every kind of paper. Papers about one child are about `studentId`. */
export function paperParams(db: Db, studentId: string): DocumentParams {
  const one = (query: string) => db.prepare(query).pluck().get({ studentId }) as string;
  // Ids are random. Without ORDER BY, the first row could be another one each time.
  const first = (table: string) => one(`SELECT id FROM "${table}" ORDER BY rowid`);
  return {
    studentId,
    yearId: first('school_year'),
    sectionId: first('section'),
    subjectId: first('subject'),
    gradingPeriodId: one('SELECT id FROM grading_period ORDER BY start_date'),
    from: one('SELECT start_date FROM school_year ORDER BY rowid'),
    to: one('SELECT end_date FROM school_year ORDER BY rowid'),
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
    roundId: first('conference_round'),
    groupSetId: first('group_set'),
    chartId: first('seating_chart'),
    formId: first('form'),
    collectionId: first('money_collection'),
    depositId: first('money_deposit'),
  };
}
