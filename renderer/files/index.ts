export { FilesTab } from './profile-tab';
