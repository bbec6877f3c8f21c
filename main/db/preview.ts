import { type Db, inTransaction } from './sql';

/**
 * What the database would say after a change, without the change. `apply` is the writer the real change uses, so
 * that preview and change cannot disagree; it may touch nothing but rows. `read` returns finished data.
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
