export { unsavedDates } from './unsaved';
