export { ProfileInPlace } from './profile/in-place';
