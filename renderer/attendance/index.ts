export { UnsavedRegisters } from './unsaved-registers';
