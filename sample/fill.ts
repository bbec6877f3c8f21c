import type { Channel } from '#shared/ipc/channels';
import { validateIpc } from '#shared/ipc/validate';
import { inTransaction } from '../main/db/sql';
import { closeYear } from '../main/db/year';
import { FEATURES as CHANNELS } from '../main/features';
import { requireDb } from '../main/state';
import { admin } from './admin';
import { attendance } from './attendance';
import { behavior } from './behavior';
import { calendarOf } from './calendar';
import { setClock } from './clock';
import { conferences } from './conferences';
import { documents } from './documents';
import { examImport } from './exam-import';
import { family } from './family';
import { files } from './files';
import { forms } from './forms';
import { gradebook } from './gradebook';
import { groups } from './groups';
import { insights } from './insights';
import { live } from './live';
import { lostTime } from './losttime';
import { print } from './print';
import { pullout } from './pullout';
import { randomFrom } from './random';
import { roster } from './roster';
import type { Ask, Sample, Size } from './sample';
import { schedule } from './schedule';
import { seating } from './seating';
import { subFolder } from './subfolder';
import { support } from './support';
import { openYear } from './year';

/** The order matters: a feature can use the records of those above it. */
const FEATURES: Record<string, (sample: Sample) => void> = {
  roster,
  schedule,
  support,
  pullout,
  attendance,
  gradebook,
  family,
  behavior,
  lostTime,
  groups,
  seating,
  live,
  files,
  examImport,
  documents,
  conferences,
  forms,
  admin,
  subFolder,
  insights,
  print,
};

export interface SampleOptions {
  size?: Size;
  /** The number of school years. Only the last one is still in progress. */
  years?: number;
}

/** The last school year of the sample begins in August of this year. */
const YEAR = 2026;
/** Today in the `looking` sample. */
const MORNING = '2026-10-14';

/** Returns the current date and time in the sample, such as `2026-10-14T10:20`. */
export function nowIn(size: Size = 'looking'): string {
  return `${size === 'looking' ? MORNING : calendarOf(YEAR).schoolDays.at(-1)}T10:20`;
}

/** Fills the database that the program has open. */
export function fillWithSample({ size = 'looking', years = 1 }: SampleOptions = {}): void {
  const db = requireDb();
  inTransaction(db, () => {
    for (let year = YEAR - years + 1; year <= YEAR; year += 1) {
      const now = year === YEAR ? nowIn(size) : `${calendarOf(year).schoolDays.at(-1)}T15:30`;
      const done = addYear(size, year, now);
      if (year < YEAR) closeYear(db, done);
    }
  });
}

function addYear(size: Size, begins: number, now: string): string {
  const [today = ''] = now.split('T');
  const { holidays, schoolDays } = calendarOf(begins);
  const at: Sample['at'] = (date, time, work) => {
    setClock(`${date}T${time}`);
    try {
      return work();
    } finally {
      setClock(now);
    }
  };
  setClock(now);
  try {
    const sample = {
      size,
      ask,
      at,
      holidays,
      today,
      days: schoolDays.filter((day) => day <= today),
      daysAhead: schoolDays.filter((day) => day > today),
      ...openYear({ ask, at, size, schoolDays }),
    };
    for (const [name, feature] of Object.entries(FEATURES))
      feature({ ...sample, random: randomFrom(`${name} ${begins}`) });
    return sample.year.id;
  } finally {
    setClock();
  }
}

const handlers = new Map(CHANNELS.flatMap((feature) => Object.entries(feature)));

/** Calls a channel synchronously, because a transaction cannot wait. Returns the bare answer, or throws the error. */
export const ask = ((channel: Channel, payload: unknown) => {
  validateIpc(channel, payload);
  const handler = handlers.get(channel) as ((payload: unknown) => unknown) | undefined;
  if (!handler) throw new Error(`Nobody answers ${channel} yet.`);
  const answer = handler(payload);
  if (answer instanceof Promise) throw new Error(`${channel} answers later, which the sample cannot await.`);
  return answer;
}) as Ask;
