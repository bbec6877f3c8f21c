export { InsightsStrip } from './profile-strip';
