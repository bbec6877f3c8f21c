import { installNetworkKillSwitch } from './security/killswitch';

// Loading this module is what closes the network: the statements of the main module run too late,
// when every other module has already been loaded.
installNetworkKillSwitch();

export const KILL_SWITCH_READY = true;
