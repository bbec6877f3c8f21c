// A desktop session for machines that have none (a server, a container, a test): a message bus with the real
// secret service on it, and a virtual display.
import { execFile, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { promisify } from 'node:util';

/**
 * Returns the environment for programs in the session, and a function that ends the session. Returns undefined if the
 * password does not open the existing key store. Without a password the key store stays locked.
 */
export async function startDesktopSession(password, { env = process.env, display = false } = {}) {
  const helpers = [];
  const sessionEnv = { ...env };
  const ownRuntime = env.XDG_RUNTIME_DIR ? undefined : mkdtempSync(join(tmpdir(), 'orvane-session-'));
  if (ownRuntime) sessionEnv.XDG_RUNTIME_DIR = ownRuntime;

  // The helpers end with this process, even if it is killed. They do not get Ctrl+C from the terminal, because the program
  // still needs them while it quits.
  const help = (command, args, stdio) => {
    const tied = ['--pdeathsig', 'TERM', command, ...args];
    const helper = spawn('setpriv', tied, { env: sessionEnv, stdio, detached: true });
    helpers.push(helper);
    return helper;
  };
  const end = async () => {
    for (const helper of helpers.reverse()) {
      if (helper.exitCode !== null || helper.signalCode !== null) continue;
      helper.kill();
      await once(helper, 'exit');
    }
    if (ownRuntime) rmSync(ownRuntime, { recursive: true, force: true });
  };

  const bus = help('dbus-daemon', ['--session', '--nofork', '--print-address'], ['ignore', 'pipe', 'ignore']);
  sessionEnv.DBUS_SESSION_BUS_ADDRESS = String((await once(bus.stdout, 'data'))[0]).trim();

  // The password is sent to standard input, because other users can read arguments and variables.
  const unlock = password === undefined ? [] : ['--unlock'];
  const keyring = help(
    'gnome-keyring-daemon',
    ['--foreground', '--components=secrets', ...unlock],
    ['pipe', 'ignore', 'ignore'],
  );
  keyring.stdin.end(password);
  await keyStoreStarts(sessionEnv);
  if (password !== undefined && !(await keyStoreIsOpen(sessionEnv))) {
    await end();
    return undefined;
  }

  if (display) {
    const screen = ['-displayfd', '1', '-screen', '0', '1600x1000x24', '-nolisten', 'tcp'];
    const { stdout } = help('Xvfb', screen, ['ignore', 'pipe', 'ignore']);
    sessionEnv.DISPLAY = `:${String((await once(stdout, 'data'))[0]).trim()}`;
  }
  return { env: sessionEnv, end };
}

const SECRETS = 'org.freedesktop.secrets';

/** Asks only the bus whether the key store has started: a call to the key store itself would start a second one. */
async function keyStoreStarts(env) {
  for (let patience = 400; patience > 0; patience -= 1) {
    const bus = ['org.freedesktop.DBus', '/', 'org.freedesktop.DBus.NameHasOwner'];
    if ((await ask(env, ...bus, SECRETS)).includes('true')) return;
    await pause(25);
  }
  throw new Error('The key store of this session did not start.');
}

async function keyStoreIsOpen(env) {
  const login = '/org/freedesktop/secrets/collection/login';
  const read = 'org.freedesktop.DBus.Properties.Get';
  const locked = await ask(env, SECRETS, login, read, 'org.freedesktop.Secret.Collection', 'Locked');
  return locked.includes('false');
}

async function ask(env, destination, path, method, ...values) {
  const call = ['call', '--session', '--dest', destination, '--object-path', path, '--method', method];
  return (await promisify(execFile)('gdbus', [...call, ...values], { env })).stdout;
}
