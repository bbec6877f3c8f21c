/*
 * Connects the lost-time requests to the functions that carry them out. Each handler fetches the
 * database when it is called, separates the id from the changes where there is one, and wraps the
 * result in an object for the reply. Errors are not caught here, so a refusal reaches the caller
 * as thrown.
 */
import type { Handlers } from '#shared/ipc/contract';
import type { LostTimeReplies } from '#shared/losttime/replies';
import { requireDb } from '../state';
import { createCategory, listCategories, seedChipVocabulary, updateCategory } from './categories';
import { addEntry, listEntries, listVoided, summary, updateEntry, voidEntry } from './entries';

export const lostTimeChannels = {
  'losttime:categories': ({ includeRetired }) => {
    const db = requireDb();
    // Listing can therefore write to the database. Without this, a report opened before any live
    // lesson would find no categories.
    seedChipVocabulary(db);
    return { categories: listCategories(db, includeRetired) };
  },
  'losttime:create-category': ({ name }) => ({ category: createCategory(requireDb(), name) }),
  'losttime:update-category': ({ categoryId, ...changes }) => ({
    category: updateCategory(requireDb(), categoryId, changes),
  }),
  'losttime:add': (entry) => ({ entry: addEntry(requireDb(), entry) }),
  'losttime:update': ({ entryId, ...changes }) => ({ entry: updateEntry(requireDb(), entryId, changes) }),
  'losttime:void': ({ entryId, reason }) => {
    // If the entry is refused, this throws and `ok` is not returned.
    voidEntry(requireDb(), entryId, reason);
    return { ok: true };
  },
  'losttime:entries': (range) => ({ entries: listEntries(requireDb(), range) }),
  'losttime:voided': (range) => ({ entries: listVoided(requireDb(), range) }),
  'losttime:summary': ({ grain = 'week', ...range }) => ({
    summary: summary(requireDb(), { ...range, grain }),
  }),
} satisfies Handlers<keyof LostTimeReplies>;
