export { SupportTab } from './profile-tab';
