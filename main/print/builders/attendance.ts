import { attendanceLetterData, attendanceSummaryData } from '../../attendance/letters';
import { yearBounds } from '../../schedule/school-days';
import { requireDb } from '../../state';
import type { Builders } from '../document';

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
