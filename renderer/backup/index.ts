export { RestoreWizard } from './restore-wizard';
