export { constraintsFor } from './constraints';
export { clusterFor } from './maker';
export { jobHoldersIn } from './pages';
export { type RandomSource, shuffle, systemRandom } from './random';
