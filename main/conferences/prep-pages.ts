import type { DocumentData } from '#shared/print/templates';
import { goesBy } from '#shared/roster/names';
import { describeDesignation } from '#shared/support/rules';
import { todayIso } from '#shared/time';
import type { BlobStore } from '../blobs/store';
import type { Db } from '../db/sql';
import {
  attendanceCounts,
  behaviorCounts,
  namesOf,
  openFollowUps,
  type StudentDocumentScope,
  type StudentIdentityRow,
  studentRow,
  subjectStandings,
} from '../documents';
import { recentContacts } from '../family';
import { aliasSetFor, listPlacesInYear, studentPhotos, studentSections } from '../roster';
import { effectiveFor, listDesignations } from '../support';
import { ConferenceError } from './error';
import { getPrep } from './prep';
import { readRound, requireRound } from './rounds';

/** Builds the pages that the teacher uses in a conference. They are not given to families. */

const CONTACT_ENTRIES = 3;

export function requireStudent(db: Db, studentId: string): StudentIdentityRow {
  const student = studentRow(db, studentId);
  if (!student) throw new ConferenceError('That student is not on file.');
  return student;
}

interface PrepScope extends StudentDocumentScope {
  roundId: string;
}

export function prepData(
  db: Db,
  scope: PrepScope,
  { blobs }: { blobs?: BlobStore } = {},
): DocumentData<'conference-prep'> {
  const { roundId, studentId, yearId, gradingPeriodId } = scope;
  const student = requireStudent(db, studentId);
  const ids = aliasSetFor(db, studentId);
  const { strengths, concerns, goals, discussionPoints } = getPrep(db, roundId, studentId);
  return {
    payload: {
      ...namesOf(db, student, scope),
      'ID-P': studentPhotos(db, [studentId], blobs).get(studentId) ?? null,
      GRD: { subjects: subjectStandings(db, scope) },
      ATT: attendanceCounts(db, studentId, yearId, gradingPeriodId),
      'BEH-C': behaviorCounts(db, studentId, yearId),
      'SUP-L': listDesignations(db, studentId).map(describeDesignation),
      CON: recentContacts(db, ids, yearId, CONTACT_ENTRIES),
      TF: { strengths, concerns, goals, discussionPoints },
      FUP: openFollowUps(db, ids, yearId),
    },
    params: {
      roundName: readRound(db, roundId)?.name ?? '',
      sectionName: classOf(db, scope),
      generatedOn: todayIso(),
      handling: 'Private prep — the teacher’s own page. Not handed to families.',
    },
  };
}

/**
 * Returns the class for the heading. Families of all classes come on one evening, so a child who is not in the class on the
 * screen gets their own.
 */
function classOf(db: Db, { studentId, yearId, sectionId }: PrepScope): string {
  if (!sectionId) return '';
  const classes = studentSections(db, studentId).filter(
    ({ year_id, leave_date }) => year_id === yearId && (leave_date === null || leave_date >= todayIso()),
  );
  const own = classes.find(({ section_id }) => section_id === sectionId) ?? classes[0];
  return own?.name ?? '';
}

/**
 * Throws unless the teacher has ticked "Include accommodation detail" for this child. An empty page instead would look as if
 * the child had no accommodations.
 */
export function supportAddendumData(
  db: Db,
  { roundId, studentId, asOf = todayIso() }: Pick<PrepScope, 'roundId' | 'studentId'> & { asOf?: string },
): DocumentData<'conference-prep-support-addendum'> {
  const student = requireStudent(db, studentId);
  if (!getPrep(db, roundId, studentId).includeSupportDetail)
    throw new ConferenceError(
      'Support detail is off for this child. Tick it on the prep sheet first — the addendum is generated per student, on purpose.',
    );
  return {
    payload: {
      'ID-GN': {
        goesBy: goesBy(student),
        listPlace: listPlacesInYear(db, requireRound(db, roundId).yearId, asOf)(student.id),
      },
      'SUP-D': effectiveFor(db, studentId, asOf).map(({ category, detail }) => ({ category, detail })),
    },
    params: {
      asOf,
      generatedOn: todayIso(),
      handling: 'Support detail — private. Included because it was ticked for this child.',
    },
  };
}
