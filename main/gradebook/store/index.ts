/** Stores how each subject is graded, its assignments and their scores. Nothing here computes a grade. */
export * from './assignments';
export * from './guards';
export * from './scores';
export * from './setup';
