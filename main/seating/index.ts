export { chartOn } from './charts';
export { noChartData, seatingSubData } from './pages';
