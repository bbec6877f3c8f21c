import type { Builders, DocumentParams } from '../print';
import { requireDb, state } from '../state';
import { batchRoster } from './batch';
import { certificateData, type RosterMerge, rosterMergeData } from './class-papers';
import { onePagerData, progressReportData, reportCardData } from './student-papers';

const scopeOf = ({ studentId = '', yearId = '', gradingPeriodId = '', sectionId }: DocumentParams) => ({
  studentId,
  yearId,
  gradingPeriodId,
  sectionId,
});

const merge =
  <Name extends RosterMerge>(name: Name) =>
  ({ sectionId = '', asOf }: DocumentParams) =>
    rosterMergeData(requireDb(), `roster-merge-${name}`, { sectionId, asOf });

export const documentsDocuments = {
  'report-card': (params) => reportCardData(requireDb(), scopeOf(params)),
  'progress-report': (params) => progressReportData(requireDb(), scopeOf(params)),
  'student-one-pager': (params) => onePagerData(requireDb(), scopeOf(params), state.blobs),
  certificate: ({ studentId, sectionId, certificateTitle = '', certificateReason = '', asOf }) => {
    const db = requireDb();
    const everybody = () => batchRoster(db, sectionId ?? '').map((student) => student.studentId);
    return certificateData(db, {
      studentIds: studentId ? [studentId] : everybody(),
      title: certificateTitle,
      reason: certificateReason,
      date: asOf,
      sectionId,
    });
  },
  'roster-merge-nametag': merge('nametag'),
  'roster-merge-deskplate': merge('deskplate'),
  'roster-merge-label': merge('label'),
  'roster-merge-checklist': merge('checklist'),
  'roster-merge-birthday': merge('birthday'),
} satisfies Partial<Builders>;
