export { numberCycleDays } from './cycle';
export { resolveDay, resolveRange } from './resolve';
export {
  calendarMarks,
  cycleDefinition,
  type DateRange,
  hasSchool,
  lastSchoolDay,
  schoolDayChecker,
  schoolDayRule,
  withinYear,
  yearBounds,
} from './school-days';
export { SCHOOL_DAYS } from './watch';
