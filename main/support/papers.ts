import { type Builders, printRecorder } from '../print';
import { requireDb, state } from '../state';
import { supportBinderData, supportCardData } from './card';
import { SUPPORT_CARD_WATCH } from './watch';

export const supportDocuments = {
  'support-card': ({ studentId = '', sectionId, yearId = '', asOf }) => {
    const db = requireDb();
    const { blobs } = state;
    // Printing a binder set does not count as a print of each child's card.
    if (sectionId && !studentId) return supportBinderData(db, sectionId, { asOf, blobs });
    return {
      ...supportCardData(db, studentId, { asOf, sectionId, blobs }),
      ...printRecorder(db, SUPPORT_CARD_WATCH, { kind: 'student', id: studentId, yearId, asOf }),
    };
  },
} satisfies Partial<Builders>;
