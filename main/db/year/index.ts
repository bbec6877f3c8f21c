/** School years, their grading periods, their classes, and the guard that every dated write calls. */
export * from './classes';
export * from './collision';
export * from './guard';
export * from './periods';
export * from './years';
