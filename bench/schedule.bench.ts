/*
 * Resolves a month and a single day of the same schedule, and compares them twice: by time and by
 * the number of database statements. Both use the end of the year, where the rotation has the most
 * days to count.
 */
import { addDays } from '#shared/time';
import { type Db, sql } from '../main/db/sql';
import { resolveDay, resolveRange } from '../main/schedule/resolve';
import { openSample } from '../sample';
import { statementsOf } from './database';
import { type Figure, median } from './figure';

/** Measures the last 31 days of a year with six classes, whose rotation is counted from the first day of the year. */
export default function schedule(): Figure[] {
  const { db, close } = openSample({ size: 'measuring' });
  try {
    return measure(db);
  } finally {
    // Runs even if a measurement throws, so the sample does not stay open.
    close();
  }
}

function measure(db: Db): Figure[] {
  const { id, end_date } = sql(db, 'SELECT id, end_date FROM school_year').get() as {
    id: string;
    end_date: string;
  };
  // Thirty days back and the last day itself make 31: a year that ends on June 30 is read from May
  // 31.
  const month = () => void resolveRange(db, id, addDays(end_date, -30), end_date);
  const day = () => void resolveDay(db, id, end_date);
  // The count of statements does not depend on the computer's speed. It shows a read that is
  // repeated for each day, even when the time still looks short.
  return [
    {
      what: 'Schedule: the last month of a rotating year',
      value: median(50, month),
      yardstick: { what: 'its last day', value: median(50, day) },
      mark: { atMost: 20 },
    },
    {
      what: 'Schedule: what a month asks of the database',
      value: statementsOf(db, month),
      unit: 'statements',
      yardstick: { what: 'a day', value: statementsOf(db, day) },
      mark: { times: 1 },
    },
  ];
}
