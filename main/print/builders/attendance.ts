import { attendanceLetterData, attendanceSummaryData } from '../../attendance/letters';
import { listYears } from '../../db/year';
import { requireDb } from '../../state';
import type { Builders } from '../document';

export const attendanceDocuments = {
  'attendance-letter': ({ studentId = '', yearId = '', from, to }) => {
    const year = listYears(requireDb()).find(({ id }) => id === yearId);
    return attendanceLetterData(requireDb(), studentId, yearId, {
      from: from ?? year?.start_date ?? '',
      to: to ?? year?.end_date ?? '',
    });
  },
  'attendance-summary': ({ sectionId = '', yearId = '', from = '', to = '' }) =>
    attendanceSummaryData(requireDb(), sectionId, yearId, { from, to }),
} satisfies Partial<Builders>;
