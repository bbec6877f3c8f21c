/**
 * For how long something may be waited for that has to come, in a real browser on a computer that is busy with much else.
 * Only a test that fails ever waits so long.
 */
export const PATIENCE_MS = 45_000;
