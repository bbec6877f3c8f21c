import { afterAll, expect, it } from 'vitest';
import { todayIso } from '#shared/time';
import { nowIn, openSample } from '.';

const { db, close } = openSample();
afterAll(close);

it('is a whole class on a school morning, the same each time', () => {
  expect(nowIn()).toContain(todayIso());
  expect(db.pragma('foreign_key_check')).toEqual([]);
  const children = 'SELECT count(*), count(DISTINCT last_name || first_name) FROM student WHERE active = 1';
  expect(db.prepare(children).raw().get()).toEqual([28, 27]);
});
