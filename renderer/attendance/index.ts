export { type MarkedRegister, registersStillThere, unsavedRegisters } from './unsaved';
