import { expect, it } from 'vitest';
import { sql } from './sql';
import { testDatabase } from './testing';

it('hears that an entry was refused only as it was filed, as a full disk does it', () => {
  const db = testDatabase();
  db.exec(
    'CREATE TABLE entry (id INTEGER PRIMARY KEY, about REFERENCES entry DEFERRABLE INITIALLY DEFERRED)',
  );
  const add = sql<{ id: number }>(db, 'INSERT INTO entry (id, about) VALUES (?, ?) RETURNING id');
  expect(() => add.get(1, 7)).toThrow('FOREIGN KEY constraint failed');
  expect(add.get(1, 1)).toEqual({ id: 1 });
  expect(sql(db, 'DELETE FROM entry WHERE id = 2 RETURNING id').get()).toBeUndefined();
});
