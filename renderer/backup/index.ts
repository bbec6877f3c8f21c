export { AS_ON_THE_CARD, RestoreWizard } from './restore-wizard';
