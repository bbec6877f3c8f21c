import type { WatchedRows } from '../print';

/** The records of the children themselves, for every paper that names them. */
export const CHILDREN: WatchedRows[] = [
  { table: 'student', where: (students) => `id IN ${students}` },
  {
    table: 'student_alias',
    where: (students) => `canonical_id IN ${students}`,
    changedAt: 'created_at',
    live: 'TRUE',
  },
];
