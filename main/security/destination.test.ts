import { mkdirSync, mkdtempSync, realpathSync, rmSync, symlinkSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import {
  assertExportDestination,
  assertLiveDataLocation,
  type ClassifierDeps,
  classifyDestination,
  defaultDeps,
} from './destination';

/** A Windows computer with the given environment, files and links. C: is the volume of the system, D: is another disk. */
function windows({
  env = {},
  files = {},
  links = {},
  projectRoot,
}: {
  env?: Record<string, string>;
  files?: Record<string, string>;
  links?: Record<string, string>;
  projectRoot?: string;
} = {}): ClassifierDeps {
  const user = 'C:\\Users\\Kim';
  const folders = [
    'C:\\',
    'D:\\',
    user,
    `${user}\\AppData\\Local`,
    `${user}\\AppData\\Roaming`,
    `${user}\\My Drive`,
  ];
  const known = new Set([...folders, ...Object.keys(files), ...Object.keys(links), ...Object.values(links)]);
  return {
    platform: 'win32',
    env: {
      USERPROFILE: user,
      LOCALAPPDATA: `${user}\\AppData\\Local`,
      APPDATA: `${user}\\AppData\\Roaming`,
      ...env,
    },
    realpath: (path) => links[path] ?? path,
    deviceOf: (path) => path.toUpperCase().charCodeAt(0),
    exists: (path) => known.has(path),
    readFile: (path) => files[path] ?? '',
    readDir: () => [],
    projectRoot,
  };
}

const dropboxInfo = 'C:\\Users\\Kim\\AppData\\Local\\Dropbox\\info.json';

describe('classifyDestination on Windows', () => {
  it.each<[string, ClassifierDeps, string, string?]>([
    ['C:\\Users\\Kim\\Documents', windows(), 'local-fixed'],
    ['D:\\Class', windows(), 'unknown'],
    ['\\\\school\\share\\Class', windows(), 'network'],
    ['\\Class', windows(), 'unknown'],
    ['C:\\Users\\Kim\\AppData\\Roaming\\Pellwick', windows(), 'unknown'],
    ['C:\\src\\app\\out', windows({ projectRoot: 'C:\\src\\app', env: { OneDrive: 'C:\\src' } }), 'repo'],
    ['C:\\src\\app-other', windows({ projectRoot: 'C:\\src\\app' }), 'local-fixed'],
    [
      'c:\\users\\kim\\onedrive\\x',
      windows({ env: { OneDrive: 'C:\\Users\\Kim\\OneDrive' } }),
      'cloud-synced',
      'OneDrive',
    ],
    ['C:\\Users\\Kim\\Dropbox', windows(), 'local-fixed'],
    [
      'C:\\Users\\Kim\\Box',
      windows({ files: { [dropboxInfo]: '{"personal":{"path":"C:\\\\Users\\\\Kim\\\\Box"}}' } }),
      'cloud-synced',
      'Dropbox',
    ],
    [
      'C:\\Users\\Kim\\AppData\\Local\\Dropbox\\x',
      windows({ files: { [dropboxInfo]: '{"personal"' } }),
      'cloud-synced',
      'Dropbox',
    ],
    ['C:\\Users\\Kim\\My Drive\\x', windows(), 'cloud-synced', 'Google Drive'],
    [
      'C:\\Class\\new folder',
      windows({
        links: { 'C:\\Class': 'C:\\Users\\Kim\\OneDrive\\Class' },
        env: { OneDrive: 'C:\\Users\\Kim\\OneDrive' },
      }),
      'cloud-synced',
      'OneDrive',
    ],
    [
      'C:\\Sync\\Class',
      windows({
        links: { 'C:\\Users\\Kim\\OneDrive': 'C:\\Sync' },
        env: { OneDrive: 'C:\\Users\\Kim\\OneDrive' },
      }),
      'cloud-synced',
      'OneDrive',
    ],
  ])('%s', (path, deps, expected, provider) => {
    expect(classifyDestination(path, deps)).toMatchObject({ class: expected, ...(provider && { provider }) });
  });
});

describe('classifyDestination on a Mac', () => {
  it('names the provider of a file-provider folder, whatever the letter case', () => {
    const home = '/Users/kim';
    const cloud = `${home}/Library/CloudStorage`;
    const mac: ClassifierDeps = {
      ...windows(),
      platform: 'darwin',
      env: { HOME: home },
      exists: (path) => ['/', home, cloud].includes(path),
      readDir: () => ['OneDrive-School'],
      deviceOf: () => 1,
    };
    expect(classifyDestination(`${cloud}/ONEDRIVE-School/Letters`, mac)).toMatchObject({
      provider: 'OneDrive',
    });
    expect(classifyDestination(`${home}/Letters`, mac).class).toBe('local-fixed');
  });
});

describe('the two guards', () => {
  const synced = windows({ env: { OneDrive: 'C:\\Users\\Kim\\OneDrive' } });

  it('keep the live data off everything but a confirmed local disk', () => {
    expect(assertLiveDataLocation('C:\\Data', synced).class).toBe('local-fixed');
    expect(() => assertLiveDataLocation('D:\\Data', synced)).toThrow(
      /^Orvane will not keep student data here\.\n\nOrvane could not confirm .*\n\nChoose a folder on a local disk/,
    );
  });

  it('let documents go to a synced folder only by consent, and to a network folder never', () => {
    const letters = 'C:\\Users\\Kim\\OneDrive\\Letters';
    expect(() => assertExportDestination(letters, synced)).toThrow(
      /^Documents saved here would sync to OneDrive\./,
    );
    expect(assertExportDestination(letters, synced, [{ path: letters }]).provider).toBe('OneDrive');
    const share = '\\\\school\\share';
    expect(() => assertExportDestination(share, synced, [{ path: share }])).toThrow(
      /^Orvane will not save documents there\./,
    );
  });
});

describe('this computer', () => {
  let folder: string;
  beforeEach(() => {
    folder = realpathSync(mkdtempSync(join(tmpdir(), 'destination-')));
  });
  afterEach(() => rmSync(folder, { recursive: true }));

  it('judges a folder that does not exist yet by where it would really stand', () => {
    mkdirSync(join(folder, 'workspace'));
    symlinkSync(join(folder, 'workspace'), join(folder, 'link'));
    const found = classifyDestination(join(folder, 'link', 'a', 'b'), defaultDeps(join(folder, 'workspace')));
    expect(found).toMatchObject({ class: 'repo', canonical: join(folder, 'workspace', 'a', 'b') });
  });
});
