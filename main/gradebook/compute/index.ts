/** All that the gradebook computes from the stored scores. Nothing of this is stored. */
export * from './grid';
export * from './missing-work';
export * from './removal-preview';
export * from './student-grade';
