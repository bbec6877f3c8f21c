// `npm run dev` opens Orvane in its sample year. It uses its own data, which is deleted when it quits. A change in renderer/
// shows at once, and any other change restarts the program. A change in sample/ also creates the sample year again.
import { spawn } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { mkdtempSync, rmSync, watch } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { buildProgram } from './build.mjs';
import { startDesktopSession } from './desktop-session.mjs';
import { hasDisplay, prepareMachine } from './machine.mjs';
import { makeSampleHome } from './sample-home.mjs';

const SOURCES = ['bridge', 'db', 'main', 'platform', 'renderer', 'sample', 'shared'];
/** Editors write several files at once, so this waits for the others. */
const STROKE_MS = 100;

process.chdir(fileURLToPath(new URL('..', import.meta.url)));
prepareMachine(process.cwd());
await buildProgram();

const folder = mkdtempSync(join(tmpdir(), 'orvane-dev-'));
const data = join(folder, 'data');
const session = await startDesktopSession(randomBytes(24).toString('hex'), {
  env: { ...process.env, ORV_DATA_DIR: data, XDG_DATA_HOME: join(folder, 'keys') },
  display: !hasDisplay(),
});

let program;
/** What to do once the program has ended. */
let next = 'make the sample';
const changes = new Set();
for (const source of SOURCES)
  watch(source, { recursive: true }, () => {
    changes.add(source);
    if (changes.size === 1) void takeOver();
  });
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'])
  process.on(signal, () => {
    next = undefined;
    program?.kill(signal);
  });

let clock;
while (next) {
  if (next === 'make the sample') {
    rmSync(data, { recursive: true, force: true });
    clock = await makeSampleHome('looking', session.env);
  }
  next = undefined;
  program = spawn(process.execPath, ['dist/testing/dev.js'], {
    stdio: ['ignore', 'inherit', 'inherit', 'ipc'],
    env: { ...session.env, NODE_EXTRA_CA_CERTS: undefined, ORV_CLOCK: clock },
  });
  await once(program, 'exit');
}
await session.end();
rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
process.exit(0);

async function takeOver() {
  await pause(STROKE_MS);
  const changed = [...changes];
  changes.clear();
  try {
    await buildProgram();
  } catch {
    // The bundler has already printed the error.
    return;
  }
  if (changed.every((source) => source === 'renderer')) {
    program.send('read the page anew');
  } else {
    next = changed.includes('sample') ? 'make the sample' : 'start again';
    program.kill();
  }
}
