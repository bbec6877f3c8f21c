import { Refusal } from '#shared/refusal';
import { type ClassifierDeps, canonicalize, isWithin, nearestExisting } from './computer';
import { discoverSyncRoots } from './sync-roots';

export { type ClassifierDeps, defaultDeps } from './computer';

/**
 * The kinds of folder, by whether data that is written there stays on this computer. Only `local-fixed` is known to be safe.
 * What cannot be confirmed is `unknown` and treated like a cloud folder.
 */
export type DestinationClass = 'repo' | 'network' | 'cloud-synced' | 'local-fixed' | 'unknown';

export interface DestinationClassification {
  class: DestinationClass;
  /** The physical path of the folder, with links resolved. */
  canonical: string;
  provider?: string;
  reason: string;
}

export class DestinationRefused extends Refusal {
  constructor(
    paragraphs: string[],
    readonly classification: DestinationClassification,
  ) {
    super(paragraphs.join('\n\n'));
  }
}

export function classifyDestination(path: string, deps: ClassifierDeps): DestinationClassification {
  const canonical = canonicalize(path, deps);
  const windows = deps.platform === 'win32';
  // Resolves links in `root` too, because a sync folder can itself be a link.
  const lies = (root: string) => isWithin(canonicalize(root, deps), canonical, deps.platform);

  if (deps.projectRoot && lies(deps.projectRoot)) {
    const reason =
      "This location is inside the app's own source folder. Student data and exported documents must never be written there.";
    return { class: 'repo', canonical, reason };
  }
  if (windows && canonical.startsWith('\\\\')) {
    const reason = 'This is a network location (UNC path). Network storage is not a local fixed disk.';
    return { class: 'network', canonical, reason };
  }
  if (windows && !/^[a-z]:\\/i.test(canonical)) {
    return { class: 'unknown', canonical, reason: 'This location has no recognisable local drive letter.' };
  }
  const syncRoot = discoverSyncRoots(deps).find((root) => lies(root.path));
  if (syncRoot) {
    const { provider } = syncRoot;
    const reason = `This location is inside your ${provider} folder, so anything written here syncs to ${provider}.`;
    return { class: 'cloud-synced', canonical, provider, reason };
  }
  if (windows && deps.env.APPDATA && lies(deps.env.APPDATA)) {
    const reason =
      'This location is inside the roaming profile, which managed machines can synchronise between computers. Roaming a live database corrupts it.';
    return { class: 'unknown', canonical, reason };
  }
  const device = deps.deviceOf(nearestExisting(canonical, deps));
  if (device !== undefined && localDevices(deps).has(device)) {
    return { class: 'local-fixed', canonical, reason: 'This is a local fixed disk on this computer.' };
  }
  const reason =
    'Orvane could not confirm this is a local fixed disk that does not sync. Unconfirmed locations are treated the same as cloud storage.';
  return { class: 'unknown', canonical, reason };
}

/** Returns the devices of the system and the user's profile: the only ones that are certainly fixed disks. */
function localDevices({ platform, env, exists, deviceOf }: ClassifierDeps): Set<number | undefined> {
  const anchors =
    platform === 'win32' ? [env.LOCALAPPDATA, env.SystemRoot, env.USERPROFILE] : [env.HOME, '/'];
  return new Set(anchors.flatMap((anchor) => (anchor && exists(anchor) ? [deviceOf(anchor)] : [])));
}

/** Throws if the live database may not be in this folder: its disk has to be known as local and not synced. */
export function assertLiveDataLocation(path: string, deps: ClassifierDeps): DestinationClassification {
  const found = classifyDestination(path, deps);
  if (found.class === 'local-fixed') return found;
  throw new DestinationRefused(
    [
      'Orvane will not keep student data here.',
      found.reason,
      "Choose a folder on a local disk on this computer that is not inside a cloud folder and not inside the app's own source folder.",
    ],
    found,
  );
}

/** Throws if documents may not be saved in this folder. If it is or may be synced, the teacher has to consent. */
export function assertExportDestination(
  path: string,
  deps: ClassifierDeps,
  consented: readonly { path: string }[] = [],
): DestinationClassification {
  const found = classifyDestination(path, deps);
  if (found.class === 'local-fixed') return found;
  if (found.class === 'repo' || found.class === 'network') {
    throw new DestinationRefused(['Orvane will not save documents there.', found.reason], found);
  }
  if (consented.some((folder) => isWithin(folder.path, found.canonical, deps.platform))) return found;
  // The message does not name a setting that allows this, because the program has none.
  const provider = found.provider ?? 'a cloud service';
  throw new DestinationRefused([`Documents saved here would sync to ${provider}.`, found.reason], found);
}
