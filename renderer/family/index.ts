export { FamilyTab } from './profile-tab';
