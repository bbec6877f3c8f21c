import type { Channel } from '#shared/ipc/channels';
import { adminChannels } from './admin/channels';
import { attendanceChannels } from './attendance/channels';
import { backupChannels } from './backup/channels';
import { behaviorChannels } from './behavior/channels';
import { conferencesChannels } from './conferences/channels';
import { documentsChannels } from './documents/channels';
import { examImportChannels } from './exam-import/channels';
import { familyChannels } from './family/channels';
import { filesChannels } from './files/channels';
import { formsChannels } from './forms/channels';
import { gradebookChannels } from './gradebook/channels';
import { groupsChannels } from './groups/channels';
import { insightsChannels } from './insights/channels';
import { handle } from './ipc/door';
import { liveChannels } from './live/channels';
import { lostTimeChannels } from './losttime/channels';
import { buildPrintPayload } from './papers';
import { printChannels } from './print/channels';
import { pulloutChannels } from './pullout/channels';
import { rosterChannels } from './roster/channels';
import { scheduleChannels } from './schedule/channels';
import { seatingChannels } from './seating/channels';
import { shellChannels } from './shell/channels';
import { subfolderChannels } from './subfolder/channels';
import { supportChannels } from './support/channels';
import { yearChannels } from './year/channels';

/** The handlers of all features, one map for each feature. */
export const FEATURES = [
  shellChannels,
  backupChannels,
  yearChannels,
  rosterChannels,
  gradebookChannels,
  printChannels(buildPrintPayload),
  documentsChannels,
  liveChannels,
  lostTimeChannels,
  groupsChannels,
  supportChannels,
  pulloutChannels,
  attendanceChannels,
  behaviorChannels,
  scheduleChannels,
  seatingChannels,
  familyChannels,
  filesChannels,
  examImportChannels,
  subfolderChannels,
  insightsChannels,
  conferencesChannels,
  formsChannels,
  adminChannels,
] as const;

/** Call this once, before the first window opens. */
export function registerIpc(): void {
  for (const feature of FEATURES) {
    for (const [channel, handler] of Object.entries(feature)) handle(channel as Channel, handler);
  }
}

type Answered<F> = F extends readonly [infer First, ...infer Rest] ? keyof First | Answered<Rest> : never;
type AnsweredTwice<F> = F extends readonly [infer First, ...infer Rest]
  ? (keyof First & Answered<Rest>) | AnsweredTwice<Rest>
  : never;
type Unanswered = Exclude<Channel, Answered<typeof FEATURES>>;

/** A type error if `T` is not empty. The error names what is in it. */
type No<T extends never> = T;

export type EveryChannelIsAnsweredOnce = [No<AnsweredTwice<typeof FEATURES>>, No<Unanswered>];
