export { effectiveFor, subRelevantFor } from './accommodations';
export { supportCardData } from './card';
export { designationsOf, listDesignations } from './designations';
export { ACCOMMODATIONS, SUPPORT_CARD_WATCH } from './watch';
