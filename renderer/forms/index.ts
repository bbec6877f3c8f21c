export { FormsStrip } from './profile-strip';
