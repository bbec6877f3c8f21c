import type { DocumentData } from '#shared/print/templates';
import { goesBy, legalNames } from '#shared/roster/names';
import type { Student } from '#shared/roster/replies';
import { todayIso } from '#shared/time';
import type { Db } from '../db/sql';
import { sectionName } from '../db/year';
import { classListOn, studentRecords } from '../roster';

/** Builds the documents that show little more than the names of a class: certificates, labels and lists. */

export interface CertificateRequest {
  studentIds: string[];
  /** `title` and `reason` are typed for this print, and not stored. */
  title: string;
  reason: string;
  date?: string;
  sectionId?: string;
}

export function certificateData(db: Db, request: CertificateRequest): DocumentData<'certificate'> {
  const { studentIds, title, reason, date = todayIso(), sectionId = '' } = request;
  const children = recordsOf(db, studentIds);
  return {
    payload: { 'ID-GN': children.map(called), CRT: children.map(() => ({ title, reason, date })) },
    params: { sectionName: sectionName(db, sectionId), generatedOn: todayIso() },
  };
}

export type RosterMerge = 'nametag' | 'deskplate' | 'label' | 'checklist' | 'birthday';
type MergeTemplate = `roster-merge-${RosterMerge}`;

/** Builds the data of each document, with only those facts about a child that the document needs. */
const PAYLOADS: { [T in MergeTemplate]: (children: Student[]) => DocumentData<T>['payload'] } = {
  'roster-merge-nametag': (children) => ({ 'ID-GN': children.map(called) }),
  'roster-merge-deskplate': (children) => ({ 'ID-GN': children.map(called) }),
  'roster-merge-label': (children) => bothNames(children),
  'roster-merge-checklist': (children) => bothNames(children),
  'roster-merge-birthday': (children) => ({
    'ID-GN': children.map(called),
    'ID-B': children.map(({ date_of_birth }) => ({ monthDay: monthDayOf(date_of_birth) })),
  }),
};

/** Includes the children who are in the class on the date `asOf`. */
export function rosterMergeData<T extends MergeTemplate>(
  db: Db,
  templateId: T,
  { sectionId, asOf = todayIso() }: { sectionId: string; asOf?: string },
) {
  const ids = classListOn(db, sectionId, asOf).map(({ id }) => id);
  return {
    payload: PAYLOADS[templateId](recordsOf(db, ids)),
    params: { sectionName: sectionName(db, sectionId), generatedOn: todayIso(), asOf },
  };
}

/** Returns the records in the order of the ids. Unknown ids are left out. */
function recordsOf(db: Db, ids: string[]): Student[] {
  const records = studentRecords(db, ids);
  return ids.flatMap((id) => records.get(id) ?? []);
}

const called = (student: Student) => ({ goesBy: goesBy(student) });

function bothNames(children: Student[]) {
  const nameOf = legalNames(children);
  return { 'ID-GN': children.map(called), 'ID-LN': children.map(({ id }) => ({ legalName: nameOf(id) })) };
}

/** Leaves out the year of birth, so that no document gets it. */
const monthDayOf = (dateOfBirth: string | null): string | null =>
  /^\d{4}-(\d\d-\d\d)$/.exec(dateOfBirth ?? '')?.[1] ?? null;
