import { type Db, sql } from '../main/db/sql';
import { createSection, createYear } from '../main/db/year';
import {
  addHealthFlag,
  addNote,
  commitImport,
  searchStudents,
  sectionRoster,
  studentProfile,
} from '../main/roster/students';
import { withDatabase } from './database';
import { type Figure, median } from './figure';

const CLASSES = 6;
const CHILDREN = 35;
const LONG_LIST = 2000;

const list = (length: number) =>
  Array.from({ length }, (_, i) => ({
    first_name: `First${i}`,
    last_name: `Last${length - i}`,
    date_of_birth: '2016-03-14',
    school_id: String(i),
  }));

/** A teacher's whole year of classes, each read beside the same rows read raw. */
export default function roster(): Figure[] {
  return withDatabase(measure);
}

function measure(db: Db): Figure[] {
  const year = createYear(db, { label: '2026–27', startDate: '2026-09-01', endDate: '2027-06-30' });
  const yearId = year.id;
  const importInto = (sectionId: string, length: number) =>
    commitImport(db, {
      yearId,
      sectionId,
      sourceKind: 'csv',
      candidates: list(length),
      totalRows: length,
      joinDate: '2026-09-01',
    }).created;
  const newClass = (name: string) =>
    createSection(db, { yearId, name, gradeLevel: '4', isHomeroom: true }).id;

  const classes = Array.from({ length: CLASSES }, (_, i) => newClass(`Room ${i}`));
  const children = classes.flatMap((sectionId) => importInto(sectionId, CHILDREN));
  for (const studentId of children) {
    addHealthFlag(db, studentId, { flag_type: 'allergy', description: 'Nuts', severity: 'critical' });
    for (let i = 0; i < 20; i += 1)
      addNote(db, { studentId, yearId, body: `Note ${i}`, hasUnresolvedMention: false });
  }
  const [sectionId = ''] = classes;
  const [studentId = ''] = children;

  const everyChild = {
    what: 'every child, raw',
    value: median(200, () => sql(db, 'SELECT * FROM student').raw().all()),
  };
  const read = (what: string, work: () => void): Figure => ({
    what: `${what}, with ${CLASSES} classes of ${CHILDREN}`,
    value: median(200, work),
    yardstick: everyChild,
    mark: { atMost: 10 },
  });
  const insertBare = () => {
    db.exec('CREATE TABLE IF NOT EXISTS bare (id, first_name, last_name)');
    db.transaction(() => {
      for (const row of list(LONG_LIST))
        sql(db, 'INSERT INTO bare VALUES (?, ?, ?)').run(row.school_id, row.first_name, row.last_name);
    })();
  };
  return [
    read('Class list', () => sectionRoster(db, sectionId)),
    read('Search', () => searchStudents(db, 'last1')),
    read('Profile', () => studentProfile(db, studentId)),
    {
      what: `Import ${LONG_LIST} children`,
      value: median(5, () => importInto(newClass('Everybody'), LONG_LIST)),
      yardstick: { what: 'as many bare rows', value: median(5, insertBare) },
      mark: { atMost: 1000 },
    },
  ];
}
