// A desktop session for machines that have none (a server, a container, a test): a message bus with the real
// secret service on it, and a virtual display.
import { execFile, spawn } from 'node:child_process';
import { once } from 'node:events';
import { setTimeout as pause } from 'node:timers/promises';
import { promisify } from 'node:util';

/**
 * Answers the environment for programs in the session and how to end it, or nothing when the password does not open the
 * key store that is there.
 */
export async function startDesktopSession(password, { env = process.env, display = false } = {}) {
  const helpers = [];
  const sessionEnv = { ...env };
  const help = (command, args, stdio) => {
    const helper = spawn(command, args, { env: sessionEnv, stdio });
    helpers.push(helper);
    return helper;
  };
  const end = async () => {
    for (const helper of helpers.reverse()) {
      if (helper.exitCode !== null || helper.signalCode !== null) continue;
      helper.kill();
      await once(helper, 'exit');
    }
  };

  const bus = help('dbus-daemon', ['--session', '--nofork', '--print-address'], ['ignore', 'pipe', 'ignore']);
  sessionEnv.DBUS_SESSION_BUS_ADDRESS = String((await once(bus.stdout, 'data'))[0]).trim();

  // The password goes in on standard input: never in an argument or a variable, which others can read.
  const keyring = help(
    'gnome-keyring-daemon',
    ['--foreground', '--unlock', '--components=secrets'],
    ['pipe', 'ignore', 'ignore'],
  );
  keyring.stdin.end(password);
  if (!(await keyStoreOpens(sessionEnv))) {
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

async function keyStoreOpens(env) {
  const ask = async (destination, path, method, ...values) => {
    const call = ['call', '--session', '--dest', destination, '--object-path', path, '--method', method];
    return (await promisify(execFile)('gdbus', [...call, ...values], { env })).stdout;
  };
  // Only the bus is asked until the key store is there: a question to the store itself would start a second one.
  const service = 'org.freedesktop.secrets';
  const there = () => ask('org.freedesktop.DBus', '/', 'org.freedesktop.DBus.NameHasOwner', service);
  for (let patience = 400; !(await there()).includes('true'); patience -= 1) {
    if (patience === 0) throw new Error('The key store of this session did not start.');
    await pause(25);
  }
  const login = '/org/freedesktop/secrets/collection/login';
  const read = 'org.freedesktop.DBus.Properties.Get';
  return (await ask(service, login, read, 'org.freedesktop.Secret.Collection', 'Locked')).includes('false');
}
