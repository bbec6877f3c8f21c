import { installNetworkKillSwitch } from './security/killswitch';

// This module closes the network when it is loaded. The statements of the main module would run too late, after all other
// modules have been loaded.
installNetworkKillSwitch();

export const KILL_SWITCH_READY = true;
