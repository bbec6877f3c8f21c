export { BehaviorTab } from './profile-tab';
