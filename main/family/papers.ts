import { type Builders, type DocumentWatch, printRecorder } from '../print';
import { requireDb, state } from '../state';
import { emergencyRosterData, emergencySheetData } from './emergency';
import { ROSTER_WATCH, SHEET_WATCH, type SheetScope, sheetScope } from './watch';

const recorded = (watch: DocumentWatch, scope: SheetScope) =>
  printRecorder(requireDb(), watch, sheetScope(requireDb(), scope));

export const familyDocuments = {
  'emergency-sheet': ({ studentId = '', sectionId, yearId = '', asOf }) => ({
    ...emergencySheetData(requireDb(), studentId, yearId, { asOf, sectionId, blobs: state.blobs }),
    ...recorded(SHEET_WATCH, { studentId, yearId, asOf }),
  }),
  'emergency-roster': ({ sectionId = '', yearId = '', asOf }) => ({
    ...emergencyRosterData(requireDb(), sectionId, yearId, { asOf, blobs: state.blobs }),
    ...recorded(ROSTER_WATCH, { sectionId, yearId, asOf }),
  }),
} satisfies Partial<Builders>;
