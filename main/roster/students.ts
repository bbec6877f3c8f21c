/** What the rest of the main process may ask about children: their records, classes, health flags and notes. */
export * from './class-list';
export * from './enrollment';
export * from './error';
export * from './health';
export { correctSection } from './homeroom';
export * from './import';
export * from './names';
export * from './notes';
export * from './photos';
export * from './profile';
export * from './records';
export * from './removal';
export * from './search';
