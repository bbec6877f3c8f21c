import { compareLast30, groupBySection, patternCounts } from '#shared/behavior/patterns';
import type { BehaviorEntry, BehaviorReplies, SavedOrNamed } from '#shared/behavior/replies';
import type { Handlers } from '#shared/ipc/contract';
import { type Db, inTransaction } from '../db/sql';
import { listSections } from '../db/year';
import { draftContactFromBehavior } from '../family';
import { requireDb } from '../state';
import { createCategory, listCategories } from './categories';
import {
  editFields,
  editInvolvementNote,
  editText,
  fieldRevisions,
  involvementHistory,
  setStudentFlags,
  textHistory,
} from './corrections';
import { getEntry, peerRoster, studentTimeline, yearEntries } from './entries';
import { UnconvertedNames } from './error';
import { createEntry, scanEntry, voidEntry } from './store';

export const behaviorChannels = {
  'behavior:categories': ({ yearId, kind }) => ({ categories: listCategories(requireDb(), yearId, kind) }),
  'behavior:create-category': ({ yearId, ...category }) => ({
    category: createCategory(requireDb(), yearId, category),
  }),
  'behavior:peer-roster': ({ yearId }) => ({ roster: peerRoster(requireDb(), yearId) }),
  'behavior:scan': ({ entry }) => ({ reports: scanEntry(requireDb(), entry) }),

  // Both or neither: an entry can never be deleted, so one that seemed to fail would be there twice.
  'behavior:create': ({ entry: draft }) =>
    savedOrNamed(() =>
      inTransaction(requireDb(), () => {
        const entry = createEntry(requireDb(), draft);
        draftContactsFor(requireDb(), entry.id, draft.yearId);
        return entry;
      }),
    ),
  'behavior:get': ({ entryId }) => ({ entry: getEntry(requireDb(), entryId) ?? null }),
  'behavior:timeline': ({ studentId, yearId, ...filter }) => ({
    entries: studentTimeline(requireDb(), studentId, yearId, filter),
  }),
  'behavior:patterns': ({ yearId }) => {
    const entries = yearEntries(requireDb(), yearId);
    const classNames = new Map(listSections(requireDb(), yearId).map(({ id, name }) => [id, name]));
    return {
      overall: patternCounts(entries),
      bySection: groupBySection(entries, classNames),
      comparison: compareLast30(entries),
    };
  },

  'behavior:edit-text': ({ entryId, field, body, acceptUnresolved }) =>
    savedOrNamed(() => editText(requireDb(), entryId, field, body, { acceptUnresolved })),
  'behavior:edit-involvement': ({ entryId, studentId, body, acceptUnresolved }) =>
    savedOrNamed(() => editInvolvementNote(requireDb(), entryId, studentId, body, { acceptUnresolved })),
  'behavior:edit-fields': ({ entryId, ...changes }) => ({
    entry: editFields(requireDb(), entryId, changes),
  }),
  'behavior:text-history': ({ entryId, field }) => ({ versions: textHistory(requireDb(), entryId, field) }),
  'behavior:involvement-history': ({ entryId, studentId }) => ({
    versions: involvementHistory(requireDb(), entryId, studentId),
  }),
  'behavior:revisions': ({ entryId }) => ({ revisions: fieldRevisions(requireDb(), entryId) }),
  'behavior:set-flags': ({ entryId, studentId, ...flags }) => {
    setStudentFlags(requireDb(), entryId, studentId, flags);
    const entry = getEntry(requireDb(), entryId);
    if (entry) draftContactsFor(requireDb(), entryId, entry.year_id);
    return { entry };
  },
  'behavior:void': ({ entryId, reason }) => ({ entry: voidEntry(requireDb(), entryId, reason) }),
} satisfies Handlers<keyof BehaviorReplies>;

/** Names in plain words are a question to the teacher, not a failure. */
function savedOrNamed(save: () => BehaviorEntry): SavedOrNamed {
  try {
    return { entry: save() };
  } catch (refusal) {
    if (refusal instanceof UnconvertedNames) return { needsConversion: true, reports: refusal.reports };
    throw refusal;
  }
}

/** Starts a contact for each child whose family was called, to be written up. There is never a second one. */
export function draftContactsFor(db: Db, entryId: string, yearId: string): void {
  const entry = getEntry(db, entryId);
  for (const { studentId, parentContacted } of entry?.students ?? [])
    if (parentContacted)
      draftContactFromBehavior(db, {
        yearId,
        behaviorEntryId: entryId,
        studentId,
        occurredAt: entry?.occurred_at,
        tone: entry?.kind === 'positive' ? 'positive' : 'concern',
      });
}
