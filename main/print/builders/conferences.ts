import { requireAppointment } from '../../conferences/appointments';
import { dayScheduleData, signupData, slipData } from '../../conferences/pages';
import { prepData, supportAddendumData } from '../../conferences/prep-pages';
import { recordSlipPrint } from '../../conferences/slips';
import { requireDb, state } from '../../state';
import type { Builders } from '../document';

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
