import type { Builders } from '../print';
import { yearBounds } from '../schedule';
import { requireDb } from '../state';
import { attendanceLetterData, attendanceSummaryData } from './letters';

interface Asked {
  yearId?: string;
  from?: string;
  to?: string;
}

/** The whole school year, unless the paper is asked for less. */
function rangeOf({ yearId = '', from, to }: Asked) {
  const year = yearBounds(requireDb(), yearId);
  return { from: from ?? year?.from ?? '', to: to ?? year?.to ?? '' };
}

export const attendanceDocuments = {
  'attendance-letter': ({ studentId = '', yearId = '', ...asked }) =>
    attendanceLetterData(requireDb(), studentId, yearId, rangeOf({ yearId, ...asked })),
  'attendance-summary': ({ sectionId = '', yearId = '', ...asked }) =>
    attendanceSummaryData(requireDb(), sectionId, yearId, rangeOf({ yearId, ...asked })),
} satisfies Partial<Builders>;
