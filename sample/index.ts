export { ask, nowIn } from './fill';
export { openSample } from './open';
