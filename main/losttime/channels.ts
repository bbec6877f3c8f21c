import type { Handlers } from '#shared/ipc/contract';
import type { LostTimeReplies } from '#shared/losttime/replies';
import { requireDb } from '../state';
import { listCategories, seedChipVocabulary } from './categories';

export const lostTimeChannels = {
  'losttime:categories': ({ includeRetired }) => {
    const db = requireDb();
    seedChipVocabulary(db);
    return { categories: listCategories(db, includeRetired) };
  },
} satisfies Handlers<keyof LostTimeReplies>;
