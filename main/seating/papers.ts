import type { Builders } from '../print';
import { requireDb, state } from '../state';
import { seatingSubData, seatingWallData } from './pages';

export const seatingDocuments = {
  'seating-wall': ({ chartId = '' }) => seatingWallData(requireDb(), chartId),
  'seating-sub': ({ chartId = '' }) => seatingSubData(requireDb(), chartId, state.blobs),
} satisfies Partial<Builders>;
