import { type ClassifierDeps, canonicalize, nearestExisting } from './computer';

/** Matches the system's path of USB sticks and external drives (`usb`), and of memory cards (`mmc_host`). */
const OUTSIDE = /\/(usb\d|mmc_host\/)/;

/** Whether a folder is on a disk that can be removed from this computer. A network folder has no disk here. */
export function isOnRemovableDisk(folder: string, deps: ClassifierDeps): boolean {
  if (deps.platform !== 'linux') return false;
  const device = deps.deviceOf(nearestExisting(canonicalize(folder, deps), deps)) ?? 0;
  const major = (device >>> 8) & 0xfff;
  const minor = (device & 0xff) | ((device >>> 12) & 0xfff00);
  return hangsOutside(`/sys/dev/block/${major}:${minor}`, deps);
}

function hangsOutside(device: string, deps: ClassifierDeps): boolean {
  if (!deps.exists(device)) return false;
  // An encrypted disk is a device of its own, on top of the one that is plugged in.
  const under = `${device}/slaves`;
  return (
    OUTSIDE.test(deps.realpath(device)) ||
    (deps.exists(under) && deps.readDir(under).some((name) => hangsOutside(`${under}/${name}`, deps)))
  );
}
