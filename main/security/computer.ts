import { existsSync, readdirSync, readFileSync, realpathSync, statSync } from 'node:fs';
import { type PlatformPath, posix, win32 } from 'node:path';

/** All that the destination rules need to know about a computer. So a test can pretend to run on any system. */
export interface ClassifierDeps {
  platform: NodeJS.Platform;
  env: Readonly<Record<string, string | undefined>>;
  /** Returns the physical path of an existing path, with links and junctions resolved. */
  realpath(path: string): string;
  /** Returns the device of the file system that contains the path, or undefined if it cannot be read. */
  deviceOf(path: string): number | undefined;
  exists(path: string): boolean;
  readFile(path: string): string;
  readDir(path: string): string[];
  /** The source tree that the program runs from, if any. */
  projectRoot?: string | undefined;
}

export function defaultDeps(projectRoot?: string): ClassifierDeps {
  return {
    platform: process.platform,
    env: process.env,
    realpath: realpathSync.native,
    deviceOf: (path) => {
      try {
        return statSync(path).dev;
      } catch {
        return undefined;
      }
    },
    exists: existsSync,
    readFile: (path) => readFileSync(path, 'utf8'),
    readDir: (path) => readdirSync(path),
    projectRoot,
  };
}

export const pathRules = ({ platform }: Pick<ClassifierDeps, 'platform'>): PlatformPath =>
  platform === 'win32' ? win32 : posix;

export function nearestExisting(path: string, deps: ClassifierDeps): string {
  const parent = pathRules(deps).dirname(path);
  return deps.exists(path) || parent === path ? path : nearestExisting(parent, deps);
}

/** Returns the physical path of a folder, which need not exist. So a link into a sync folder counts as that folder. */
export function canonicalize(path: string, deps: ClassifierDeps): string {
  const { isAbsolute, normalize, resolve, relative, join } = pathRules(deps);
  const absolute = isAbsolute(path) ? normalize(path) : resolve(path);
  const existing = nearestExisting(absolute, deps);
  try {
    return join(deps.realpath(existing), relative(existing, absolute));
  } catch {
    return absolute;
  }
}

export function isWithin(parent: string, child: string, platform: NodeJS.Platform): boolean {
  const { normalize, sep } = pathRules({ platform });
  const comparable = (path: string) => {
    const plain = normalize(path).replace(/[\\/]+$/, '');
    return platform === 'linux' ? plain : plain.toLowerCase();
  };
  const [outer, inner] = [comparable(parent), comparable(child)];
  return inner === outer || inner.startsWith(outer + sep);
}
