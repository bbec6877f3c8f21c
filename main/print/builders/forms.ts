import { outstandingData, reminderData } from '../../forms/pages';
import { requireDb } from '../../state';
import type { Builders } from '../document';

export const formsDocuments = {
  'form-reminder': ({ formId = '', studentId = '' }) => reminderData(requireDb(), formId, studentId),
  'form-outstanding': ({ formId = '', ...asked }) => outstandingData(requireDb(), formId, asked),
} satisfies Partial<Builders>;
