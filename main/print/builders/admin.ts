import { collectionData, depositData, pdLogData } from '../../admin/pages';
import { requireDb } from '../../state';
import type { Builders } from '../document';

export const adminDocuments = {
  'money-collection': ({ collectionId = '', ...asked }) => collectionData(requireDb(), collectionId, asked),
  'deposit-record': ({ depositId = '' }) => depositData(requireDb(), depositId),
  'pd-log': (range) => pdLogData(requireDb(), range),
} satisfies Partial<Builders>;
