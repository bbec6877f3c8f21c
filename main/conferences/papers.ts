import type { Builders } from '../print';
import { requireDb, state } from '../state';
import { requireAppointment } from './appointments';
import { dayScheduleData, signupData, slipData } from './pages';
import { prepData, supportAddendumData } from './prep-pages';
import { recordSlipPrint } from './slips';

export const conferencesDocuments = {
  'conference-prep': ({ roundId = '', studentId = '', yearId = '', gradingPeriodId = '', sectionId }) =>
    prepData(requireDb(), { roundId, studentId, yearId, gradingPeriodId, sectionId }, state),
  'conference-prep-support-addendum': ({ roundId = '', studentId = '', asOf }) =>
    supportAddendumData(requireDb(), { roundId, studentId, asOf }),
  'conference-slip': ({ appointmentId = '' }) => {
    const db = requireDb();
    const printed = requireAppointment(db, appointmentId);
    return {
      ...slipData(db, { appointmentId }),
      whenPrinted: () => recordSlipPrint(db, appointmentId, printed),
    };
  },
  'conference-day-schedule': ({ roundId = '', asOf: date = '', sectionId }) =>
    dayScheduleData(requireDb(), { roundId, date, sectionId }),
  'conference-signup': ({ roundId = '', sectionId }) => signupData(requireDb(), { roundId, sectionId }),
} satisfies Partial<Builders>;
