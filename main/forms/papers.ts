import type { Builders } from '../print';
import { requireDb } from '../state';
import { outstandingData, reminderData } from './pages';

export const formsDocuments = {
  'form-reminder': ({ formId = '', studentId = '' }) => reminderData(requireDb(), formId, studentId),
  'form-outstanding': ({ formId = '', ...asked }) => outstandingData(requireDb(), formId, asked),
} satisfies Partial<Builders>;
