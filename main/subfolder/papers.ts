import { todayIso } from '#shared/time';
import type { BlobStore } from '../blobs/store';
import type { Db } from '../db/sql';
import type { Builders, DocumentParams } from '../print';
import { requireDb, state } from '../state';
import { attendanceGridData, classListData, returnSheetData, safetyData } from './class-pages';
import { emergencyKitData } from './kit-page';
import type { PageScope } from './page';
import { coverData, jobsData, planData, proceduresData, scheduleData } from './room-pages';

/**
 * Builds a page that is printed by itself. Such a print is not recorded: it is neither the packet in the sub folder nor the
 * kit on the shelf.
 */
const alone =
  <Page>(build: (db: Db, scope: PageScope, blobs?: BlobStore) => Page) =>
  ({ sectionId = '', yearId = '', asOf = todayIso() }: DocumentParams) =>
    build(requireDb(), { sectionId, yearId, targetDate: asOf }, state.blobs);

export const subfolderDocuments = {
  'sub-packet-cover': alone(coverData),
  'sub-packet-schedule': alone(scheduleData),
  'sub-packet-classlist': alone(classListData),
  'sub-packet-safety': alone(safetyData),
  'sub-packet-procedures': alone(proceduresData),
  'sub-packet-plan': alone(planData),
  'sub-packet-jobs': alone(jobsData),
  'sub-packet-attendance-grid': alone(attendanceGridData),
  'sub-return-sheet': alone(returnSheetData),
  'emergency-kit': alone(emergencyKitData),
} satisfies Partial<Builders>;
