export { seenBefore } from './ledger';
