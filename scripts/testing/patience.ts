/**
 * How long a test waits for something that has to happen in a real browser, on a computer that is busy with many other
 * things. Only a test that fails ever waits that long.
 */
export const PATIENCE_MS = 45_000;
