import { expect, it } from 'vitest';
import { withPendingChange } from './preview';
import { inTransaction, sql } from './sql';
import { classroom, testDatabase } from './testing';

it('reads the world after a change that never happens', () => {
  const db = testDatabase();
  const { studentIds } = classroom(db);
  const children = () => sql(db, 'SELECT * FROM student').all();
  const before = children();
  const remove = () => sql(db, 'DELETE FROM student WHERE id = ?').run(studentIds[0]);

  expect(withPendingChange(db, remove, () => children().length)).toBe(3);
  expect(children()).toEqual(before);

  // Inside another transaction, only the preview is undone.
  inTransaction(db, () => {
    remove();
    expect(withPendingChange(db, () => db.exec('DELETE FROM student'), children)).toEqual([]);
  });
  expect(children()).toEqual(before.slice(1));
});

it("passes on the writer's refusal and leaves none of its writes behind", () => {
  const db = testDatabase();
  classroom(db);
  const refusal = new Error('That school year is closed.');
  const refused = () =>
    withPendingChange(
      db,
      () => {
        db.exec('DELETE FROM student');
        throw refusal;
      },
      () => 0,
    );
  expect(refused).toThrow(refusal);
  expect(sql(db, 'SELECT * FROM student').all()).toHaveLength(4);
});
