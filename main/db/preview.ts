import { type Db, inTransaction } from './sql';

/**
 * Makes a change, reads the result, and undoes the change. `apply` has to be the function that makes the real change, so
 * that preview and change cannot differ. It may change nothing but rows. `read` has to return plain data, because the change
 * is undone afterwards.
 */
export function withPendingChange<T>(
  db: Db,
  apply: () => void,
  read: () => T,
  unreadable = 'The preview could not be computed.',
): T {
  const rollBack = new Error('the preview is rolled back');
  let answer: { value: T } | undefined;
  try {
    inTransaction(db, () => {
      apply();
      answer = { value: read() };
      throw rollBack;
    });
  } catch (error) {
    if (error !== rollBack) throw error;
  }
  if (!answer) throw new Error(unreadable);
  return answer.value;
}
