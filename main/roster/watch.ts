import type { WatchedRows } from '../print';

/** The student records. A paper that names children watches them, to notice when it is out of date. */
export const CHILDREN: WatchedRows[] = [
  { table: 'student', where: (students) => `id IN ${students}` },
  {
    table: 'student_alias',
    where: (students) => `canonical_id IN ${students}`,
    changedAt: 'created_at',
    live: 'TRUE',
  },
];
