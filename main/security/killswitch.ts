// biome-ignore lint/style/noRestrictedImports: taken only to close it.
import childProcess from 'node:child_process';
import dgram from 'node:dgram';
import dns from 'node:dns';
import { syncBuiltinESMExports } from 'node:module';
import net from 'node:net';
import tls from 'node:tls';
import workers from 'node:worker_threads';
import type { Platform } from '../../platform/types';

/**
 * Closes every way by which this process could reach a network. This is the only module that names
 * the network facilities, and it does so only to replace them.
 */
export class NetworkBlockedError extends Error {
  override readonly name = 'NetworkBlockedError';

  constructor(readonly attempted: string) {
    super(
      `Orvane blocked a network call: ${attempted}. This app is offline by design and has no code path that should reach the network. If you are seeing this, something tried to send data off this machine.`,
    );
  }
}

type Facility = object;
interface Entry {
  facility: Facility;
  key: string;
  name: string;
}

const MARKER = Symbol.for('pellwick.killswitch.blocked');

const RESOLUTION_METHODS = [
  'lookup',
  'lookupService',
  'reverse',
  'resolve',
  'resolve4',
  'resolve6',
  'resolveAny',
  'resolveCaa',
  'resolveCname',
  'resolveMx',
  'resolveNaptr',
  'resolveNs',
  'resolvePtr',
  'resolveSoa',
  'resolveSrv',
  'resolveTxt',
] as const;

// Read only once: `dns.promises` could later return a new copy, whose functions would not be blocked.
const dnsPromises = dns.promises;

const RUNTIME_ENTRIES: readonly Entry[] = [
  { facility: net.Socket.prototype, key: 'connect', name: 'net.Socket.connect' },
  { facility: net, key: 'connect', name: 'net.connect' },
  { facility: net, key: 'createConnection', name: 'net.createConnection' },
  { facility: dgram, key: 'createSocket', name: 'dgram.createSocket' },
  { facility: dgram, key: 'Socket', name: 'dgram.Socket' },
  { facility: tls, key: 'connect', name: 'tls.connect' },
  ...resolutionEntries(dns, 'dns'),
  ...resolutionEntries(dnsPromises, 'dns.promises'),
  { facility: globalThis, key: 'fetch', name: 'globalThis.fetch' },
  { facility: globalThis, key: 'WebSocket', name: 'globalThis.WebSocket' },
  { facility: globalThis, key: 'XMLHttpRequest', name: 'globalThis.XMLHttpRequest' },
];

function resolutionEntries(facility: Facility, prefix: string): Entry[] {
  return [
    ...RESOLUTION_METHODS.map((key) => ({ facility, key, name: `${prefix}.${key}` })),
    { facility, key: 'Resolver', name: `${prefix}.Resolver` },
  ];
}

export const KILL_SWITCH_TARGETS: readonly string[] = RUNTIME_ENTRIES.map((entry) => entry.name);

/** Other ways to a network: incoming connections, a new thread with its own functions, internal functions of Node.js. */
const DETOURS: readonly Entry[] = [
  { facility: net.Server.prototype, key: 'listen', name: 'net.Server.listen' },
  { facility: workers, key: 'Worker', name: 'worker_threads.Worker' },
  { facility: process, key: 'binding', name: 'process.binding' },
];

/** These start other programs, to which the kill switch does not apply. */
const PROGRAM_STARTERS: readonly Entry[] = [
  'spawn',
  'exec',
  'execFile',
  'fork',
  'spawnSync',
  'execSync',
  'execFileSync',
].map((key) => ({ facility: childProcess, key, name: `child_process.${key}` }));

let installed = false;

export const isKillSwitchInstalled = () => installed;

export function installNetworkKillSwitch(): readonly string[] {
  if (installed) return KILL_SWITCH_TARGETS;
  const failures = overrideAll([...RUNTIME_ENTRIES, ...DETOURS]);
  Reflect.defineProperty(dns, 'promises', fixed(dnsPromises, true));
  if (dns.promises !== dnsPromises) failures.push('dns.promises');
  // Without this, `import { connect } from 'node:net'` keeps the real function.
  syncBuiltinESMExports();
  // Must come after `syncBuiltinESMExports`: so `platform/`, which imports these functions by name, can still start the
  // browser. Packages use `require`, and get the blocked functions.
  failures.push(...overrideAll(PROGRAM_STARTERS));
  if (failures.length > 0) {
    throw new Error(
      `network ${incomplete(failures)} Refusing to continue — an incomplete kill-switch is worse than none, because it looks installed.`,
    );
  }
  installed = true;
  return KILL_SWITCH_TARGETS;
}

export const PLATFORM_KILL_SWITCH_TARGETS = [
  'platform.network.request',
  'platform.network.fetch',
  'platform.network.resolveHost',
  'platform.network.WebSocket',
  'platform.network.isOnline',
  'platform.viewer.openAddress',
] as const;

/** Closes the platform's own way to a network, and its function that opens an address on the desktop. */
export function installPlatformKillSwitch(platform: Pick<Platform, 'network' | 'viewer'>): readonly string[] {
  const failures = overrideAll(
    PLATFORM_KILL_SWITCH_TARGETS.map((name) => {
      const [, facility, key] = name.split('.') as ['platform', 'network' | 'viewer', string];
      return { facility: platform[facility], key, name };
    }),
  );
  if (failures.length > 0) throw new Error(`platform ${incomplete(failures)}`);
  return PLATFORM_KILL_SWITCH_TARGETS;
}

function overrideAll(entries: readonly Entry[]): string[] {
  const failures: string[] = [];
  for (const entry of entries) override(entry, failures);
  return failures;
}

const incomplete = (failures: string[]) =>
  `kill-switch failed to install ${failures.length} override(s): ${failures.join(', ')}.`;

/**
 * Replaces a function with a stub that cannot be replaced again. If the function does not exist, adds the stub anyway, so
 * that nothing can add the real function later.
 */
function override({ facility, key, name }: Entry, failures: string[]): void {
  if (isStub(Reflect.get(facility, key))) return;
  const enumerable = Object.getOwnPropertyDescriptor(facility, key)?.enumerable ?? false;
  if (!Reflect.defineProperty(facility, key, fixed(blocker(name), enumerable))) failures.push(name);
}

const fixed = (value: unknown, enumerable: boolean): PropertyDescriptor => ({
  value,
  enumerable,
  writable: false,
  configurable: false,
});

const isStub = (entry: unknown) => typeof entry === 'function' && MARKER in entry;

/** Returns a function that throws when it is called, also with `new`. */
function blocker(name: string) {
  return Object.assign(
    function blocked() {
      throw new NetworkBlockedError(name);
    },
    { [MARKER]: true },
  );
}
