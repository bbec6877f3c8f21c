import { spawn } from 'node:child_process';
import { createInterface } from 'node:readline';
import type { PowerEvent, PowerEvents } from '../types';

/** The browser's idle detector reports "idle" after this time without input. */
export const IDLE_THRESHOLD_SECONDS = 60;

export interface IdleReport {
  userState: 'active' | 'idle';
  screenState: 'locked' | 'unlocked';
}

interface PowerWatch extends PowerEvents {
  reportIdle(report: IdleReport): void;
}

/** Idle time comes from the windows' idle detector, sleep and shutdown from the login manager, the screen lock from both. */
export function watchPower(): PowerWatch {
  const listeners = new Map<PowerEvent, Set<() => void>>();
  const tell = (event: PowerEvent) => {
    for (const listener of listeners.get(event) ?? []) listener();
  };

  let locked = false;
  const setLocked = (now: boolean) => {
    if (now === locked) return;
    locked = now;
    tell(now ? 'lock-screen' : 'unlock-screen');
  };

  let lastInput: number | undefined;

  function hearLoginManager(line: string): void {
    const lockedHint = /'LockedHint': <(true|false)>/.exec(line)?.[1];
    if (lockedHint && concernsOwnSession(line)) setLocked(lockedHint === 'true');
    const [, notice, begins] = /\.(PrepareForSleep|PrepareForShutdown) \((true|false),\)/.exec(line) ?? [];
    if (notice === 'PrepareForSleep') tell(begins === 'true' ? 'suspend' : 'resume');
    if (notice === 'PrepareForShutdown' && begins === 'true') tell('shutdown');
  }

  return {
    idleSeconds: () => (lastInput === undefined ? 0 : Math.floor((performance.now() - lastInput) / 1000)),
    on(event, listener) {
      if (listeners.size === 0) readLoginManager(hearLoginManager);
      listeners.set(event, (listeners.get(event) ?? new Set()).add(listener));
    },
    reportIdle({ userState, screenState }) {
      lastInput =
        userState === 'idle' ? (lastInput ?? performance.now() - IDLE_THRESHOLD_SECONDS * 1000) : undefined;
      setLocked(screenState === 'locked');
    },
  };
}

function concernsOwnSession(line: string): boolean {
  const own = process.env.XDG_SESSION_ID;
  if (!own) return true;
  const escaped = own.replace(/^\d|[^A-Za-z0-9]/g, (sign) => `_${sign.charCodeAt(0).toString(16)}`);
  return line.startsWith(`/org/freedesktop/login1/session/${escaped}:`);
}

/**
 * Calls `onLine` with each line that the login manager's monitor prints. The monitor ends with this process, even if this
 * process is killed. On a computer without a login manager there are no lines.
 */
function readLoginManager(onLine: (line: string) => void): void {
  const monitor = ['gdbus', 'monitor', '--system', '--dest', 'org.freedesktop.login1'];
  const child = spawn('setpriv', ['--pdeathsig', 'TERM', ...monitor], {
    stdio: ['ignore', 'pipe', 'ignore'],
  });
  child.on('error', () => {});
  child.unref();
  createInterface({ input: child.stdout }).on('line', onLine);
  (child.stdout as unknown as { unref?: () => void }).unref?.();
}
