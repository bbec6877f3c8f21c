/** Everything the gradebook works out from its stored scores, each time it is asked. */
export * from './grid';
export * from './missing-work';
export * from './removal-preview';
export * from './student-grade';
