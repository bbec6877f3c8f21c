export * from './dates';
export * from './fields';
export * from './numbers';
export * from './objects';
export * from './rule';
export * from './texts';
