export { daysOn, sectionHistory } from './days';
export { rallyRoster } from './rally';
export { studentSummary } from './summaries';
