import { type ChildProcess, type SpawnOptions, spawn } from 'node:child_process';
import { on, once } from 'node:events';
import { cpSync, mkdirSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { chromium, type Page } from 'playwright-core';
import type { IpcReply } from '#shared/ipc/contract';
import { processesNaming } from '../platform/testing';
import { moveClock } from '../sample/clock';
import type { Size } from '../sample/sample';
import { type DesktopSession, startDesktopSession } from '../scripts/desktop-session.mjs';
import { makeSampleHome } from '../scripts/sample-home.mjs';
import type { FromProgram, ToProgram } from './launch';

/** The bridge to the main process, as a global of the page. */
declare const pellwick: { invoke(channel: string, payload: unknown): Promise<IpcReply> };

/** The running program, with a data folder and a desktop session of its own. */
export interface Program {
  /** The main window. */
  readonly page: Page;
  /** Waits for the window that shows this page, such as `presentation.html`. */
  windowShowing(file: string): Promise<Page>;
  readonly pid: number;
  /** When the process was started, by the computer's clock. */
  readonly startedAt: number;
  /** The folder with all that the program keeps. Pass it to the next `startProgram` as `home` or `from`. */
  readonly home: string;
  /** The options of all dialogs that the program has opened, oldest first. */
  readonly asked: unknown[];
  /** Chooses these paths in the next dialog. Without paths, or without this call, the dialog is cancelled. */
  choose(...paths: string[]): void;
  call(channel: string, payload?: unknown): Promise<IpcReply>;
  /** Sets the program's clock, as if the computer had slept over a weekend. */
  moveClockTo(moment: string): Promise<void>;
  output(): string;
  /** The exit code, once the program has ended. */
  readonly ended: Promise<number | null>;
  /** Starts a second copy of the program beside this one, and returns the exit code of that copy. */
  startAgain(): Promise<number | null>;
  /** Ends the program as the desktop would, and returns its exit code. Deletes the home folder, unless it was given. */
  quit(): Promise<number | null>;
}

export interface StartOptions {
  env?: Record<string, string>;
  /** The home folder, such as one that an earlier program left. If absent, a new one. */
  home?: string;
  /** Starts with a copy of this home folder of an earlier program. */
  from?: string;
  /** Starts with the sample of this size, and with its clock. */
  sample?: Size;
  /** Leaves the desktop's key store locked. It has to exist in the home folder already. */
  keysLocked?: boolean;
  /** The folder of the built program. If absent, this project. */
  program?: string;
  /** How long the program can start undisturbed before the test connects to its window. */
  undisturbedMs?: number;
}

/** The main windows of all running programs. */
export const mainWindows = new Set<Page>();

export async function startProgram({
  env = {},
  home: given,
  from,
  sample,
  keysLocked = false,
  program = '.',
  undisturbedMs = 0,
}: StartOptions = {}): Promise<Program> {
  const home = given ?? mkdtempSync(join(tmpdir(), 'orvane-home-'));
  if (from) cpSync(from, home, { recursive: true });
  const session = await startSession(home, keysLocked);
  // A relative `program` works, because tests and benchmarks run in the project's folder.
  const launch = resolve(program, 'dist/testing/launch.js');
  // Without extra certificates, as `npm start` runs the program.
  const place = { ...session.env, NODE_EXTRA_CA_CERTS: undefined, ORV_DATA_DIR: join(home, 'data') };
  const clock = sample && (await makeSampleHome(sample, place));
  const start = () =>
    spawnTied(process.execPath, [launch], {
      env: { ...place, ORV_CLOCK: clock, ...env },
      stdio: ['ignore', 'pipe', 'pipe', 'ipc'],
    });

  const startedAt = Date.now();
  const child = start();
  let output = '';
  for (const stream of [child.stdout, child.stderr]) stream?.on('data', (text) => (output += text));
  const asked: unknown[] = [];
  child.on('message', (message: FromProgram) => {
    if ('asked' in message) asked.push(message.asked);
  });
  const ended = once(child, 'exit').then(([code]) => code as number | null);

  async function quit(): Promise<number | null> {
    child.kill('SIGTERM');
    const code = await ended;
    await session.end();
    if (given) return code;
    // After a kill, the browser ends a moment later than the program, and still writes to its profile.
    if (code === null) await eventually(() => processesNaming(home).length === 0);
    rmSync(home, { recursive: true, force: true, maxRetries: 5 });
    return code;
  }

  try {
    const page = await Promise.race([
      findMainWindow(child, undisturbedMs).catch((cause) => {
        throw new Error(`The program showed no window:\n${output}`, { cause });
      }),
      ended.then((code) => {
        throw new Error(`The program ended with ${code}:\n${output}`);
      }),
    ]);
    mainWindows.add(page);
    page.on('close', () => mainWindows.delete(page));
    return {
      page,
      windowShowing: (file) =>
        eventually(() =>
          page
            .context()
            .pages()
            .find((other) => other.url().endsWith(file)),
        ),
      startedAt,
      pid: Number(child.pid),
      home,
      asked,
      choose: (...paths) => void child.send({ choose: paths } satisfies ToProgram),
      call: (channel, payload) =>
        page.evaluate(([name, data]) => pellwick.invoke(name, data), [channel, payload] as const),
      moveClockTo: async (moment) => {
        child.send({ clock: moment } satisfies ToProgram);
        await page.evaluate(`(${moveClock})(new Date('${moment}') - Date.now())`);
      },
      output: () => output,
      ended,
      startAgain: async () => (await once(start(), 'exit'))[0],
      quit,
    };
  } catch (error) {
    await quit();
    throw error;
  }
}

/** Connects to the program's own window, through a port that only `launch.ts` opens. */
async function findMainWindow(child: ChildProcess, undisturbedMs: number): Promise<Page> {
  const [profile] = await Promise.all([profileOf(child), pause(undisturbedMs)]);
  // A killed program leaves its port file behind, but nothing answers at that port. So this tries until one answers.
  const browser = await eventually(() => {
    const port = readFileSync(join(profile, 'DevToolsActivePort'), 'utf8').split('\n')[0];
    return chromium.connectOverCDP(`http://127.0.0.1:${port}`);
  });
  const page = await eventually(() => {
    if (!browser.isConnected()) throw new Error('The browser that answered at the port has gone.');
    return browser.contexts()[0]?.pages()[0];
  });
  await page.waitForURL(/index\.html/);
  return page;
}

async function profileOf(child: ChildProcess): Promise<string> {
  for await (const [message] of on(child, 'message') as AsyncIterable<[FromProgram]>)
    if ('profile' in message) return message.profile;
  throw new Error('The program said nothing.');
}

/** Starts a process that ends when the test process ends, even if that is killed. */
function spawnTied(command: string, args: string[], options: SpawnOptions): ChildProcess {
  return spawn('setpriv', ['--pdeathsig', 'TERM', command, ...args], options);
}

/** Starts a message bus with the real secret service, which keeps its keys in the home folder. */
async function startSession(home: string, keysLocked: boolean): Promise<DesktopSession> {
  const env = {
    ...process.env,
    HOME: home,
    XDG_DATA_HOME: join(home, 'keys'),
    XDG_RUNTIME_DIR: undefined,
    // On Wayland, the projector window has a browser of its own, to which the tests do not connect.
    WAYLAND_DISPLAY: undefined,
  };
  mkdirSync(env.XDG_DATA_HOME, { recursive: true });
  const session = await startDesktopSession(keysLocked ? undefined : 'the password of the tests', { env });
  if (!session) throw new Error(`The keys in ${home} do not open with the password of the tests.`);
  return session;
}

/** Calls `find` until it returns something. Meanwhile, an error only means that there is nothing yet. */
async function eventually<T>(find: () => T | Promise<T>): Promise<NonNullable<T>> {
  for (let patience = 400; ; patience -= 1) {
    try {
      const found = await find();
      if (found) return found;
    } catch (error) {
      if (patience === 0) throw error;
    }
    if (patience === 0) throw new Error(`Waited in vain for ${find}`);
    await pause(25);
  }
}
