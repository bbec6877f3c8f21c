import { type Db, sql } from '../main/db/sql';
import { runDigest } from '../main/insights/digest';
import { statementsOf, withSample } from './database';
import { type Figure, median } from './figure';

/** Measures the insights of a class of 35 on the last day of the year. The yardstick only reads the rows of the class. */
export default function insights(): Figure[] {
  return withSample(measure);
}

function measure(db: Db): Figure[] {
  const { sectionId, yearId, asOf } = sql<{ sectionId: string; yearId: string; asOf: string }>(
    db,
    `SELECT section.id AS sectionId, year_id AS yearId, end_date AS asOf
     FROM section JOIN school_year ON school_year.id = year_id ORDER BY sort LIMIT 1`,
  ).get() as { sectionId: string; yearId: string; asOf: string };
  const digest = () => runDigest(db, { sectionId, yearId, asOf });
  const figures: Figure[] = [
    {
      what: `Insights of a class, ${digest().cards.length} cards`,
      value: median(50, digest),
      yardstick: { what: 'its rows, bare', value: median(50, () => bareRows(db, sectionId)) },
      mark: { times: 3 },
    },
  ];

  // Counts the statements of `digest`, except those that store its cards: one for each card.
  const statements = () => {
    const { cards, suppressed } = digest();
    return statementsOf(db, digest) - cards.length - suppressed.length;
  };
  const ofAll = statements();
  sql(db, 'DELETE FROM enrollment WHERE section_id = ? AND rowid % 2 = 0').run(sectionId);
  return [
    ...figures,
    {
      what: 'Insights: what they ask of the database, without their ledger',
      value: ofAll,
      unit: 'statements',
      yardstick: { what: 'for half the class', value: statements() },
      mark: { times: 1 },
    },
  ];
}

const ROWS = [
  `SELECT * FROM assignment WHERE subject_id IN (SELECT id FROM subject WHERE section_id = ?)`,
  `SELECT * FROM score WHERE assignment_id IN
     (SELECT id FROM assignment WHERE subject_id IN (SELECT id FROM subject WHERE section_id = ?))`,
  `SELECT * FROM attendance_day WHERE section_id = ?`,
  `SELECT * FROM contact_entry JOIN contact_call ON contact_call.id = call_id
   WHERE student_id IN (SELECT student_id FROM enrollment WHERE section_id = ?)`,
  `SELECT * FROM behavior_entry_student JOIN behavior_entry ON behavior_entry.id = entry_id
   WHERE student_id IN (SELECT student_id FROM enrollment WHERE section_id = ?)`,
];

const bareRows = (db: Db, sectionId: string) => ROWS.map((rows) => sql(db, rows).all(sectionId));
