import { expect, it } from 'vitest';
import { classroom, testDatabase } from '../../../main/db/testing';
import { addAccommodation } from '../../../main/support/accommodations';
import { supportBinderData } from '../../../main/support/card';
import { addDesignation } from '../../../main/support/designations';
import { linesOf } from '../../testing/paper';
import { SupportCards } from './support';

it('puts each child’s own plan on their card, and says what there is none of', () => {
  const db = testDatabase();
  const { yearId, sectionId, studentIds } = classroom(db);
  const [ana, benny] = studentIds;
  const binder = () =>
    linesOf(<SupportCards {...supportBinderData(db, sectionId, { asOf: '2026-10-05' })} />);
  expect(binder()).toContain('Nothing to print: no student on this list has a support designation.');

  addDesignation(db, {
    studentId: benny,
    yearId,
    kind: 'iep',
    provider: 'Mr. Hale',
    renewalDate: '2027-05-03',
  });
  addAccommodation(db, { studentId: benny, category: 'testing', detail: 'Extra time', from: '2026-09-01' });
  expect(binder()[0]).toBe('Support card');

  addDesignation(db, { studentId: ana, yearId, kind: 'gifted' });
  const [title, , handling, ...cards] = binder();
  expect([title, handling]).toEqual(['Support cards', expect.stringContaining('Secured binder.')]);
  expect(cards.join('|')).toContain(
    'Ana Alvarez|Goes by Ana|Gifted|Accommodations|None recorded.|Contacts|None recorded.|' +
      'BBenjamin Brooks|Goes by Benny|IEP|Accommodations|testing Extra time|Contacts|provider Mr. Hale|' +
      'Review dates|IEP · renewal 2027-05-03',
  );
});
