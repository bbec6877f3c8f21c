// What the machine needs before Orvane can run, and how it gets there. Uses nothing but Node itself,
// since this runs before any package is installed.
import { spawnSync } from 'node:child_process';
import { accessSync, constants, existsSync, readdirSync, readFileSync, statSync } from 'node:fs';
import { delimiter, join } from 'node:path';

const TOOLS_TO_RUN = {
  chromium: 'chromium',
  'dbus-run-session': 'dbus',
  'gnome-keyring-daemon': 'gnome-keyring',
  gdbus: 'libglib2.0-bin',
  lp: 'cups-client',
  'xdg-open': 'xdg-utils',
};
const TOOLS_TO_COMPILE = { 'g++': 'g++', make: 'make', python3: 'python3' };
const TOOLS_WITHOUT_DISPLAY = { Xvfb: 'xvfb' };
const TOOLS_TO_TEST = { pdftotext: 'poppler-utils', unzip: 'unzip' };

export function onPath(command) {
  return process.env.PATH.split(delimiter).some((folder) => {
    try {
      accessSync(join(folder, command), constants.X_OK);
      return true;
    } catch {
      return false;
    }
  });
}

export const hasDisplay = () => Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);

function installTools(tools) {
  const packages = Object.entries(tools)
    .filter(([command]) => !onPath(command))
    .map(([, name]) => name);
  if (packages.length === 0) return;

  const install = ['apt-get', 'install', '-y', '--no-install-recommends', ...packages];
  const asRoot = process.getuid?.() === 0 ? [] : ['sudo'];
  if (!onPath('apt-get') || (asRoot.length > 0 && !onPath('sudo'))) {
    stop(
      `Orvane needs ${packages.join(', ')}. As an administrator, run:\n  apt-get update && ${install.join(' ')}`,
    );
  }
  console.log(`Installing ${packages.join(', ')} from the distribution…`);
  run([...asRoot, 'apt-get', 'update', '-qq']);
  run([...asRoot, 'env', 'DEBIAN_FRONTEND=noninteractive', ...install]);
}

/** True when node_modules holds just what the lock file names. */
function packagesAreCurrent(root) {
  const installed = join(root, 'node_modules/.package-lock.json');
  if (!existsSync(installed)) return false;
  const wanted = JSON.parse(readFileSync(join(root, 'package-lock.json'), 'utf8')).packages;
  const here = JSON.parse(readFileSync(installed, 'utf8')).packages;
  return Object.entries(wanted).every(
    ([path, { version, optional }]) =>
      path === '' || here[path]?.version === version || (optional && !here[path]),
  );
}

/** Installs what is missing. On a machine that is ready it only looks, which takes milliseconds. */
export function prepareMachine(root, { forTests = false } = {}) {
  const [major = 0, minor = 0] = process.versions.node.split('.').map(Number);
  if (major < 20 || (major === 20 && minor < 15)) stop('Orvane needs Node.js 20.15 or later.');
  const packagesMissing = !packagesAreCurrent(root);
  installTools({
    ...TOOLS_TO_RUN,
    ...(packagesMissing ? TOOLS_TO_COMPILE : {}),
    ...(hasDisplay() ? {} : TOOLS_WITHOUT_DISPLAY),
    ...(forTests ? TOOLS_TO_TEST : {}),
  });
  if (packagesMissing) {
    console.log('Installing the npm packages; the database engine compiles for a minute or two…');
    run(['npm', 'ci', '--no-audit', '--no-fund'], { cwd: root });
  }
}

/** True when nothing in the source tree is newer than what was built from it. */
export function isBuilt(root) {
  const built = statSync(join(root, 'dist'), { throwIfNoEntry: false })?.mtimeMs;
  const isOlder = (path) => statSync(path).mtimeMs < built;
  const sources = ['bridge', 'main', 'platform', 'renderer', 'sample', 'scripts', 'shared'];
  return (
    built !== undefined &&
    isOlder(join(root, 'package-lock.json')) &&
    sources.every((folder) =>
      ['', ...readdirSync(join(root, folder), { recursive: true })].every((path) =>
        isOlder(join(root, folder, path)),
      ),
    )
  );
}

export function run([command, ...args], options = {}) {
  const { status } = spawnSync(command, args, { stdio: 'inherit', ...options });
  if (status !== 0) stop(`“${[command, ...args].join(' ')}” did not succeed.`);
}

function stop(sentence) {
  console.error(sentence);
  process.exit(1);
}
