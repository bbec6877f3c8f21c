export { MiniTimer } from './mini-timer';
