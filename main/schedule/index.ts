export { numberCycleDays } from './cycle';
export { resolveDay, resolveRange } from './resolve';
export {
  calendarMarks,
  cycleDefinition,
  type DateRange,
  hasSchool,
  schoolDayChecker,
  schoolDayRule,
  yearBounds,
} from './school-days';
