export { BlockedScreen } from './blocked';
export { ConcealCover } from './cover';
export { FirstRun } from './first-run';
export { notSetUpCount, readSetupFacts, requiredLeft, setupChecklistItems } from './setup-items';
