import type { Db } from '../db/sql';
import { rowsByChild } from '../roster/aliases';

export interface AdultRecord {
  id: string;
  studentId: string;
  kind: 'guardian' | 'other';
  name: string;
  relationship: string | null;
  email: string | null;
  preferredLanguage: string | null;
  /** 1 is called first. */
  priority: number;
  livesWith: boolean;
  note: string | null;
  phones: { id: string; label: string; number: string }[];
}

/** The adults round each of these children, in the order they are called. */
export function adultsOf(db: Db, studentIds: string[]): (studentId: string) => AdultRecord[] {
  const rows = rowsByChild<Omit<AdultRecord, 'livesWith' | 'phones'> & { livesWith: 0 | 1; phones: string }>(
    db,
    studentIds,
    `SELECT student_id AS owner, id, student_id AS studentId, kind, name, relationship, email,
            preferred_language AS preferredLanguage, priority, lives_with AS livesWith, note,
            (SELECT json_group_array(json_object('id', id, 'label', label, 'number', number) ORDER BY sort, rowid)
             FROM adult_phone WHERE adult_id = adult.id AND voided_at IS NULL) AS phones
     FROM adult WHERE student_id IN (SELECT value FROM json_each(?)) AND voided_at IS NULL
     ORDER BY priority, name`,
  );
  return (studentId) =>
    rows(studentId).map((row) => ({
      ...row,
      livesWith: row.livesWith === 1,
      phones: JSON.parse(row.phones),
    }));
}
