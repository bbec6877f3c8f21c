/*
 * Times three everyday reads and one long import on the sample database, each beside a plain SQL
 * statement that does a comparable amount of work. The reads share one yardstick, taken once. The
 * imports and the bare inserts write to the same database, so they come after the reads.
 */
import { type Db, sql } from '../main/db/sql';
import { activeYear, createSection, listSections } from '../main/db/year';
import { sectionRoster } from '../main/roster/class-list';
import { commitImport } from '../main/roster/import';
import { studentProfile } from '../main/roster/profile';
import { searchStudents } from '../main/roster/search';
import { withSample } from './database';
import { type Figure, median } from './figure';

const LONG_LIST = 2000;

/**
 * The numbers in the last names run down while those in the first names run up: of 2000, the first
 * child is `First0 Last2000` and the last is `First1999 Last1`. Each has a `school_id` of its own.
 */
const list = (length: number) =>
  Array.from({ length }, (_, i) => ({
    first_name: `First${i}`,
    last_name: `Last${length - i}`,
    date_of_birth: '2016-03-14',
    school_id: String(i),
  }));

/** Measures reads with a whole year of six classes, and a long import. The yardsticks are bare statements. */
export default function roster(): Figure[] {
  return withSample(measure);
}

function measure(db: Db): Figure[] {
  const yearId = activeYear(db)?.id ?? '';
  const [sectionId = ''] = listSections(db, yearId).map(({ id }) => id);
  const [studentId = ''] = sectionRoster(db, sectionId).map(({ id }) => id);
  // Each round creates another section and imports the same 2000 children into it. Making the
  // section and the list is part of the measured time.
  const importClass = () => {
    const section = createSection(db, { yearId, name: 'Everybody', gradeLevel: '4', isHomeroom: true });
    const candidates = list(LONG_LIST);
    const whole = { sourceKind: 'csv', totalRows: LONG_LIST, joinDate: '2026-09-01' } as const;
    commitImport(db, { yearId, sectionId: section.id, candidates, ...whole });
  };

  // Taken before any import, so it reads only the children of the sample.
  const everyChild = {
    what: 'every child, raw',
    value: median(200, () => sql(db, 'SELECT * FROM student').raw().all()),
  };
  const read = (what: string, work: () => void): Figure => ({
    what: `${what}, with six classes of 35`,
    value: median(200, work),
    yardstick: everyChild,
    mark: { atMost: 10 },
  });
  // The table stays between rounds, hence `IF NOT EXISTS`. It has no key, so the same ids can go
  // in again, and five rounds leave 10,000 rows. One transaction spares a commit for each row.
  const insertBare = () => {
    db.exec('CREATE TABLE IF NOT EXISTS bare (id, first_name, last_name)');
    db.transaction(() => {
      for (const row of list(LONG_LIST))
        sql(db, 'INSERT INTO bare VALUES (?, ?, ?)').run(row.school_id, row.first_name, row.last_name);
    })();
  };
  // The entries are worked out from top to bottom. Moving the import above the reads would make
  // them run on a database with the imported children in it.
  return [
    read('Class list', () => sectionRoster(db, sectionId)),
    read('Search', () => searchStudents(db, 'smi')),
    read('Profile', () => studentProfile(db, studentId)),
    {
      what: `Import ${LONG_LIST} children`,
      value: median(5, importClass),
      yardstick: { what: 'as many bare rows', value: median(5, insertBare) },
      mark: { atMost: 1000 },
    },
  ];
}
