import { type ClassifierDeps, canonicalize, nearestExisting } from './computer';

/** A stick or an outer drive hangs on the one, a memory card on the other. */
const OUTSIDE = /\/(usb\d|mmc_host\/)/;

/** Whether a folder lies on a disk that can be taken out of this computer. A network folder lies on no disk of its own. */
export function isOnRemovableDisk(folder: string, deps: ClassifierDeps): boolean {
  if (deps.platform !== 'linux') return false;
  const device = deps.deviceOf(nearestExisting(canonicalize(folder, deps), deps)) ?? 0;
  const major = (device >>> 8) & 0xfff;
  const minor = (device & 0xff) | ((device >>> 12) & 0xfff00);
  return hangsOutside(`/sys/dev/block/${major}:${minor}`, deps);
}

function hangsOutside(device: string, deps: ClassifierDeps): boolean {
  if (!deps.exists(device)) return false;
  // An encrypted disk is a device of its own over the one that is plugged in.
  const under = `${device}/slaves`;
  return (
    OUTSIDE.test(deps.realpath(device)) ||
    (deps.exists(under) && deps.readDir(under).some((name) => hangsOutside(`${under}/${name}`, deps)))
  );
}
