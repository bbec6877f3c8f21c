// `npm run dev` opens Orvane in its sample year, on data of its own that goes when it quits. A change under renderer/
// shows at once, any other starts the program again, and one under sample/ makes the sample anew as well.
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
/** An editor writes several files at a stroke. */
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
    // The bundler has said what is wrong.
    return;
  }
  if (changed.every((source) => source === 'renderer')) {
    program.send('read the page anew');
  } else {
    next = changed.includes('sample') ? 'make the sample' : 'start again';
    program.kill();
  }
}
