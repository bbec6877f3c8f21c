export { NameAndBan } from './name-and-ban';
export { FamilyTab } from './profile-tab';
