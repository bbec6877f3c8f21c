import { expect, it } from 'vitest';
import { insertRow } from '../../../main/db/testing';
import { provenDocument } from '../../../main/print/testing/proof';
import { addException } from '../../../main/pullout/exceptions';
import { TUESDAY, testPullouts } from '../../../main/pullout/testing';
import { addStudent } from '../../../main/roster/enrollment';
import { linesOf } from '../../testing/paper';
import { PulloutSub, PulloutTeacher } from './pullout';

function pagesOn(asOf: string) {
  const { db, yearId, sectionId, studentIds, service, group } = testPullouts();
  const [ana, benny, chloe] = studentIds;
  const ofAnotherClass = insertRow(db, 'student', { first_name: 'Omar', last_name: 'Other' });
  group('Owls', [chloe, ofAnotherClass, benny], { provider: 'Mr. Hale', location: 'Library' });
  const serviceId = service(ana, { kind: 'counseling', start: '13:00', end: '13:45', weekdays: [1] });
  addException(db, yearId, { kind: 'move', serviceId, onDate: '2026-10-05', newDate: TUESDAY });
  const params = { yearId, sectionId, asOf };
  return {
    teacher: provenDocument(db, 'pullout-teacher', params),
    substitute: provenDocument(db, 'pullout-sub', params),
  };
}

it('tells the teacher who of her class goes where, in the order of the day', () => {
  expect(linesOf(<PulloutTeacher {...pagesOn(TUESDAY).teacher} />).slice(2, 6)).toEqual([
    'Student|Service|With|Where|Out|Back|',
    'Benny|Owls|Mr. Hale|Library|10:00|10:30|',
    'Chloe|Owls|Mr. Hale|Library|10:00|10:30|',
    'Ana|Counseling · moved from 2026-10-05|—|—|13:00|13:45|',
  ]);
});

it('tells a substitute when and where, and has nothing else to tell', () => {
  const { substitute } = pagesOn(TUESDAY);
  expect(linesOf(<PulloutSub {...substitute} />).filter((line) => line.includes('|'))).toEqual([
    'Student|Leaves|Back|Room|',
    'Benny|10:00|10:30|Library|',
    'Chloe|10:00|10:30|Library|',
    'Ana|13:00|13:45|—|',
  ]);
  expect(JSON.stringify(substitute)).not.toMatch(/Owls|Hale|speech|counseling/i);
});

it('says which of two with one name leaves, though only that one does', () => {
  const { db, yearId, sectionId, studentIds, service } = testPullouts();
  addStudent(db, { yearId, sectionId, first_name: 'Ana', last_name: 'Abel', joinDate: '2026-09-01' });
  service(studentIds[0], { location: 'Room 4' });
  const page = provenDocument(db, 'pullout-sub', { yearId, sectionId, asOf: TUESDAY });
  expect(linesOf(<PulloutSub {...page} />)).toContain('Ana · number 2 on the class list|10:00|10:30|Room 4|');
});

it('says so when nobody leaves', () => {
  const { teacher, substitute } = pagesOn('2026-10-05');
  expect(linesOf(<PulloutTeacher {...teacher} />)).toContain(
    'Nobody is scheduled to be out of the room today.',
  );
  expect(linesOf(<PulloutSub {...substitute} />)).toContain('Nobody leaves the room today.');
});
