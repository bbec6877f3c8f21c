export { listInterruptionCategories, seedChipVocabulary } from './categories';
