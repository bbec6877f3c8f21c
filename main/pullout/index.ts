export { outNowIdsFor } from './conflicts';
export { pulloutSubData } from './pages';
export { PULLOUT_SUB_WATCH, PULLOUT_TEACHER_WATCH, PULLOUTS } from './watch';
