/** All texts of the exam import, for the main process and the screens. */
export * from './sentences/exams';
export * from './sentences/file';
export * from './sentences/people';
export * from './sentences/questions';
export * from './sentences/remembered';
export * from './sentences/results';
export * from './sentences/words';
