import type { Builders } from '../print';
import { yearBounds } from '../schedule';
import { requireDb } from '../state';
import { attendanceLetterData, attendanceSummaryData } from './letters';

export const attendanceDocuments = {
  'attendance-letter': ({ studentId = '', yearId = '', from, to }) => {
    const year = yearBounds(requireDb(), yearId);
    return attendanceLetterData(requireDb(), studentId, yearId, {
      from: from ?? year?.from ?? '',
      to: to ?? year?.to ?? '',
    });
  },
  'attendance-summary': ({ sectionId = '', yearId = '', from = '', to = '' }) =>
    attendanceSummaryData(requireDb(), sectionId, yearId, { from, to }),
} satisfies Partial<Builders>;
