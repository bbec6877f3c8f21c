export { AcademicsTab } from './profile-tab';
