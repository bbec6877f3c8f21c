import type { Channel } from '../channels';
import type { Rule } from '../rules';
import { moneyPayloads, pdPayloads, todoPayloads } from './admin';
import { attendancePayloads } from './attendance';
import { behaviorPayloads } from './behavior';
import { conferencesPayloads } from './conferences';
import { documentsPayloads } from './documents';
import { examImportPayloads } from './exam-import';
import { familyPayloads } from './family';
import { filesPayloads } from './files';
import { formsPayloads } from './forms';
import { gradebookPayloads } from './gradebook';
import { groupsPayloads } from './groups';
import { insightsPayloads } from './insights';
import { livePayloads } from './live';
import { losttimePayloads } from './losttime';
import { pulloutPayloads } from './pullout';
import { rosterPayloads } from './roster';
import { schedulePayloads } from './schedule';
import { seatingPayloads } from './seating';
import { printPayloads, shellPayloads } from './shell';
import { subfolderPayloads } from './subfolder';
import { supportPayloads } from './support';
import { yearPayloads } from './year';

/**
 * The rule for the payload of each channel. Every call is checked against it, and screens and handlers take their types from
 * it.
 */
export const PAYLOADS = {
  ...shellPayloads,
  ...printPayloads,
  ...yearPayloads,
  ...rosterPayloads,
  ...gradebookPayloads,
  ...examImportPayloads,
  ...attendancePayloads,
  ...behaviorPayloads,
  ...schedulePayloads,
  ...groupsPayloads,
  ...seatingPayloads,
  ...livePayloads,
  ...familyPayloads,
  ...filesPayloads,
  ...supportPayloads,
  ...pulloutPayloads,
  ...documentsPayloads,
  ...subfolderPayloads,
  ...insightsPayloads,
  ...losttimePayloads,
  ...conferencesPayloads,
  ...formsPayloads,
  ...todoPayloads,
  ...pdPayloads,
  ...moneyPayloads,
} satisfies Record<Channel, Rule<unknown>>;
