export { nowIn } from './fill';
export { openSample } from './open';
