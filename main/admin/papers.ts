import type { Builders } from '../print';
import { requireDb } from '../state';
import { collectionData, depositData, pdLogData } from './pages';

export const adminDocuments = {
  'money-collection': ({ collectionId = '', ...asked }) => collectionData(requireDb(), collectionId, asked),
  'deposit-record': ({ depositId = '' }) => depositData(requireDb(), depositId),
  'pd-log': (range) => pdLogData(requireDb(), range),
} satisfies Partial<Builders>;
