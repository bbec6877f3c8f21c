export { deliverCsv } from './csv';
