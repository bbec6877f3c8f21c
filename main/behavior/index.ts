export { seedCategories } from './categories';
export { studentTimeline } from './entries';
export { behaviorTotals } from './pages';
