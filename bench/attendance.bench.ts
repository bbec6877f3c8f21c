import { sectionSummary } from '../main/attendance/summaries';
import { type Db, sql } from '../main/db/sql';
import { withSample } from './database';
import { type Figure, median } from './figure';

/** Measures the attendance totals of a class of 35 for a whole year. The yardstick only reads the same rows. */
export default function attendance(): Figure[] {
  return withSample(measure);
}

function measure(db: Db): Figure[] {
  const { id: sectionId, year_id: yearId } = sql<{ id: string; year_id: string }>(
    db,
    'SELECT id, year_id FROM section ORDER BY sort LIMIT 1',
  ).get() as { id: string; year_id: string };
  const days = sql(
    db,
    `SELECT * FROM attendance_day WHERE year_id = :yearId AND student_id IN
       (SELECT student_id FROM homeroom_designation WHERE section_id = :sectionId)`,
  );
  const times = sql(
    db,
    `SELECT * FROM attendance_out_interval WHERE attendance_id IN
       (SELECT id FROM attendance_day WHERE section_id = :sectionId)`,
  );
  const bareRows = () => [days.all({ yearId, sectionId }), times.all({ sectionId })];
  return [
    {
      what: `Year totals of a class, ${days.all({ yearId, sectionId }).length} days`,
      value: median(50, () => sectionSummary(db, sectionId, yearId)),
      yardstick: { what: 'its rows, bare', value: median(50, bareRows) },
      mark: { times: 2 },
    },
  ];
}
