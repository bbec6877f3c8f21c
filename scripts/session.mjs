// A desktop session for machines that have none (a server, a container): a D-Bus session with the real
// secret service in it, unlocked by a password that is asked for, and a virtual display.
import { spawn, spawnSync } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { fileURLToPath } from 'node:url';
import { hasDisplay } from './machine.mjs';

const WRONG_PASSWORD = 3;
const SILENCE_MS = 2000;

export const hasDesktop = () => hasDisplay() && Boolean(process.env.DBUS_SESSION_BUS_ADDRESS);

/** Runs the program in a session of its own and answers its exit code. */
export async function runWithoutDesktop(program) {
  for (;;) {
    const password = await askPassword();
    const code = password ? await runSession(program, password, {}) : await runTrial(program);
    if (code !== WRONG_PASSWORD) return code;
    console.error('That password does not open the key store of this account.');
    if (!process.stdin.isTTY) return 1;
  }
}

async function runTrial(program) {
  console.log(
    'Nobody here can be asked for a password, so this is a trial: everything goes when Orvane quits.',
  );
  const folder = mkdtempSync(join(tmpdir(), 'orvane-trial-'));
  try {
    return await runSession(program, randomBytes(24).toString('hex'), {
      ORV_DATA_DIR: join(folder, 'data'),
      XDG_DATA_HOME: join(folder, 'keys'),
    });
  } finally {
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
  }
}

/** Inside the session the password arrives on standard input: never in an argument or a variable, which others can read. */
async function runSession(program, password, env) {
  const inside = [process.execPath, fileURLToPath(import.meta.url), ...program];
  const child = spawn('dbus-run-session', ['--', ...inside], {
    stdio: ['pipe', 'inherit', 'inherit'],
    env: { ...process.env, ...env },
  });
  child.stdin.end(password);
  const pass = (signal) => child.kill(signal);
  process.on('SIGINT', pass).on('SIGTERM', pass);
  const [code] = await once(child, 'exit');
  process.off('SIGINT', pass).off('SIGTERM', pass);
  return code ?? 1;
}

async function askPassword() {
  if (!process.stdin.isTTY) return firstLine();
  process.stdout.write('Password for the key store of this account (at the first start, choose one): ');
  process.stdin.setRawMode(true);
  let typed = '';
  for await (const chunk of process.stdin) {
    for (const key of chunk.toString()) {
      if (key === '\u0003') process.exit(130);
      else if (key === '\u007f') typed = typed.slice(0, -1);
      else if (key !== '\r' && key !== '\n') typed += key;
      else {
        process.stdin.setRawMode(false);
        process.stdin.pause();
        process.stdout.write('\n');
        return typed;
      }
    }
  }
  return typed;
}

/** The first line of standard input, or nothing when none comes. */
async function firstLine() {
  const lines = createInterface({ input: process.stdin });
  const silence = setTimeout(() => lines.close(), SILENCE_MS);
  let line = '';
  lines.once('line', (text) => {
    line = text;
    lines.close();
  });
  await once(lines, 'close');
  clearTimeout(silence);
  process.stdin.destroy();
  return line;
}

async function insideSession(program) {
  const keyring = spawn('gnome-keyring-daemon', ['--foreground', '--unlock', '--components=secrets'], {
    stdio: [0, 'ignore', 'ignore'],
  });
  const helpers = [keyring];
  const end = (code) => {
    for (const helper of helpers) helper.kill();
    process.exit(code);
  };
  if (!(await keyStoreOpens())) end(WRONG_PASSWORD);

  const env = { ...process.env };
  if (!hasDisplay()) {
    const display = spawn('Xvfb', ['-displayfd', '1', '-screen', '0', '1600x1000x24', '-nolisten', 'tcp'], {
      stdio: ['ignore', 'pipe', 'ignore'],
    });
    helpers.push(display);
    const [number] = await once(display.stdout, 'data');
    env.DISPLAY = `:${String(number).trim()}`;
  }
  console.log(
    `Started a session of its own for Orvane, with its key store${hasDisplay() ? '' : ' and a virtual display'}.`,
  );
  const child = spawn(program[0], program.slice(1), { stdio: ['ignore', 'inherit', 'inherit'], env });
  for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => child.kill(signal));
  const [code] = await once(child, 'exit');
  end(code ?? 1);
}

function askBus(destination, path, method, ...values) {
  const call = ['call', '--session', '--dest', destination, '--object-path', path, '--method', method];
  return spawnSync('gdbus', [...call, ...values], { encoding: 'utf8' }).stdout;
}

async function keyStoreOpens() {
  // Only the bus is asked until the key store is there: a question to the store itself would start a second one.
  const there = () =>
    askBus('org.freedesktop.DBus', '/', 'org.freedesktop.DBus.NameHasOwner', 'org.freedesktop.secrets');
  for (let attempt = 0; !there().includes('true'); attempt += 1) {
    if (attempt === 100) return false;
    await new Promise((resolve) => setTimeout(resolve, 50));
  }
  const login = '/org/freedesktop/secrets/collection/login';
  const read = 'org.freedesktop.DBus.Properties.Get';
  return askBus(
    'org.freedesktop.secrets',
    login,
    read,
    'org.freedesktop.Secret.Collection',
    'Locked',
  ).includes('false');
}

if (process.argv[1] === fileURLToPath(import.meta.url)) await insideSession(process.argv.slice(2));
