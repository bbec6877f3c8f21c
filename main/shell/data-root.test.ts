import fs, {
  chmodSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import type { App } from '../../platform/types';
import { turnOff } from '../backup/testing/computer';
import { state } from '../state';
import { resolvePaths } from './data-root';

let temp: string;
const setUserDataFolder = vi.fn();
const setSessionDataFolder = vi.fn();
const app = () =>
  ({ folder: temp, knownFolder: () => temp, setUserDataFolder, setSessionDataFolder }) as unknown as App;

beforeEach(() => {
  temp = mkdtempSync(join(tmpdir(), 'data-root-'));
  vi.stubEnv('XDG_RUNTIME_DIR', '');
});
afterEach(() => {
  vi.unstubAllEnvs();
  turnOff();
  rmSync(temp, { recursive: true });
});

it('keeps everything in the one data folder, closed to other accounts', () => {
  const dataDir = join(temp, 'deep', 'data');
  vi.stubEnv('ORV_DATA_DIR', dataDir);
  for (const wasThere of [false, true]) {
    if (wasThere) chmodSync(dataDir, 0o755);
    expect(resolvePaths(app())).toBe(true);
    expect(statSync(dataDir).mode & 0o777).toBe(0o700);
  }
  expect(state.paths?.dataDir).toBe(dataDir);
  for (const set of [setUserDataFolder, setSessionDataFolder]) {
    expect(set).toHaveBeenLastCalledWith(join(dataDir, 'chromium-profile'));
  }
});

it('starts all the same in a folder that the system does not let it close', () => {
  const dataDir = join(temp, 'of the school');
  vi.stubEnv('ORV_DATA_DIR', dataDir);
  const chmod = vi.spyOn(fs, 'chmodSync').mockImplementation(() => {
    throw new Error('EPERM');
  });
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  syncBuiltinESMExports();
  try {
    expect(resolvePaths(app())).toBe(true);
    expect(warn).toHaveBeenCalledOnce();
  } finally {
    chmod.mockRestore();
    warn.mockRestore();
    syncBuiltinESMExports();
  }
});

it.each([
  ['class-data', '"class-data" is relative'],
  [' ', 'ORV_DATA_DIR is set but empty.'],
  // This folder is in memory, not on a fixed disk.
  ['/dev/shm/orvane-refused', 'Orvane will not keep student data here.'],
  // A file is where a folder should be.
  [join(process.execPath, 'data'), 'This computer does not let Orvane write to its own folder'],
])('refuses %j, writes nothing there and says why', (dataDir, reason) => {
  vi.stubEnv('ORV_DATA_DIR', dataDir);
  expect(resolvePaths(app())).toBe(false);
  expect(state).toMatchObject({
    status: 'blocked',
    blockedTitle: 'Orvane cannot store your data here',
    blockedReason: expect.stringContaining(reason),
  });
  expect(state.paths).toBeUndefined();
  expect(existsSync(dataDir.trim())).toBe(false);
  expect(setUserDataFolder).toHaveBeenLastCalledWith(join(temp, 'Pellwick-refused-profile'));
});

it('keeps no class data in the source tree, and says how to take out what lies there', () => {
  const tree = join(import.meta.dirname, '../..');
  const inTree = mkdtempSync(join(tree, 'dist-class-data-'));
  onTestFinished(() => rmSync(inTree, { recursive: true }));
  vi.stubEnv('ORV_DATA_DIR', inTree);
  const start = () => {
    expect(resolvePaths({ ...app(), folder: tree })).toBe(false);
    return state.blockedReason;
  };
  expect(start()).not.toContain('Nothing is lost');
  writeFileSync(join(inTree, 'config.json'), '{}');
  expect(start()).toContain(`Nothing is lost: your data is still in ${inTree}. Move that whole folder out`);
});

it('keeps out of a throw-away profile that somebody else has made', () => {
  mkdirSync(join(temp, 'theirs'));
  symlinkSync(join(temp, 'theirs'), join(temp, 'Pellwick-refused-profile'));
  vi.stubEnv('ORV_DATA_DIR', '');
  resolvePaths(app());
  expect(setUserDataFolder).toHaveBeenLastCalledWith(
    expect.stringMatching(/Pellwick-refused-profile-\w{6}$/),
  );
});
