import { seatingSubData, seatingWallData } from '../../seating/pages';
import { requireDb, state } from '../../state';
import type { Builders } from '../document';

export const seatingDocuments = {
  'seating-wall': ({ chartId = '' }) => seatingWallData(requireDb(), chartId),
  'seating-sub': ({ chartId = '' }) => seatingSubData(requireDb(), chartId, state.blobs),
} satisfies Partial<Builders>;
