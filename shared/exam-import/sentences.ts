/** Everything the import of exam results says, for main and the screens alike. */
export * from './sentences/exams';
export * from './sentences/file';
export * from './sentences/people';
export * from './sentences/questions';
export * from './sentences/remembered';
export * from './sentences/results';
export * from './sentences/words';
