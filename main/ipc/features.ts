import type { Channel } from '#shared/ipc/channels';
import type { BuiltChannel } from '#shared/ipc/contract';
import { backupChannels } from '../backup/channels';
import { documentsChannels } from '../documents/channels';
import { gradebookChannels } from '../gradebook/channels';
import { groupsChannels } from '../groups/channels';
import { liveChannels } from '../live/channels';
import { lostTimeChannels } from '../losttime/channels';
import { printChannels } from '../print/channels';
import { pulloutChannels } from '../pullout/channels';
import { rosterChannels } from '../roster/channels';
import { shellChannels } from '../shell/channels';
import { supportChannels } from '../support/channels';
import { yearChannels } from '../year/channels';
import { handle } from './door';

/** What every feature answers, one map each. */
export const FEATURES = [
  shellChannels,
  backupChannels,
  yearChannels,
  rosterChannels,
  gradebookChannels,
  printChannels,
  documentsChannels,
  liveChannels,
  lostTimeChannels,
  groupsChannels,
  supportChannels,
  pulloutChannels,
] as const;

/** Once, before the first window opens. */
export function registerIpc(): void {
  for (const feature of FEATURES) {
    for (const [channel, handler] of Object.entries(feature)) handle(channel as Channel, handler);
  }
}

/** The areas that nothing answers yet. A feature that is built takes its areas off, and nothing is ever added. */
type AreaToCome =
  | 'attendance'
  | 'behavior'
  | 'calendar'
  | 'cold-call'
  | 'conference'
  | 'documents'
  | 'exam-import'
  | 'exam-remembered'
  | 'family'
  | 'files'
  | 'forms'
  | 'groups'
  | 'insights'
  | 'jobs'
  | 'live'
  | 'losttime'
  | 'money'
  | 'pd'
  | 'picker'
  | 'schedule'
  | 'seating'
  | 'sub'
  | 'todo';

type Answered<F> = F extends readonly [infer First, ...infer Rest] ? keyof First | Answered<Rest> : never;
type AnsweredTwice<F> = F extends readonly [infer First, ...infer Rest]
  ? (keyof First & Answered<Rest>) | AnsweredTwice<Rest>
  : never;
type Unanswered = Exclude<Channel, Answered<typeof FEATURES>>;
type In<Area extends string> = Extract<Unanswered, `${Area}:${string}`>;
type Finished = { [Area in AreaToCome]: [In<Area>] extends [never] ? Area : never }[AreaToCome];

/** Refused by the compiler, by name, when there is any. */
type No<T extends never> = T;

export type EveryChannelIsAnsweredOnce = [
  No<AnsweredTwice<typeof FEATURES>>,
  No<Unanswered & BuiltChannel>,
  No<Exclude<Unanswered, In<AreaToCome>>>,
  No<Finished>,
];
