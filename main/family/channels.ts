import type { FamilyReplies } from '#shared/family/replies';
import type { Handlers } from '#shared/ipc/contract';
import { requireDb } from '../state';
import { createAdult, listAdults, requireAdult, updateAdult } from './adults';
import {
  correctContactEntry,
  individualizeEntry,
  listContactEntries,
  logContact,
  voidContactEntry,
} from './contacts';
import {
  clearOverride,
  dismissalOn,
  dismissalsForDocuments,
  liveOverrides,
  previewClearOverride,
  previewPatternChange,
  readPattern,
  setOverride,
  setPattern,
} from './dismissal';
import { listMedicalContacts, removeMedicalContact, setMedicalContact } from './medical';
import { addFamilyNote, hasCustodyFlag, listFamilyNotes, voidFamilyNote } from './notes';
import { setPhone } from './phones';
import { pickupOn, setPickupStatus } from './pickup';
import { previewRemovePhone, previewVoidAdult, removePhone, voidAdult } from './removal';
import { sectionStaleness } from './staleness';
import { sheetFreshnessFor } from './watch';

export const familyChannels = {
  'family:adults': ({ studentId }) => ({ adults: listAdults(requireDb(), studentId) }),
  'family:create-adult': (input) => ({ adult: createAdult(requireDb(), input) }),
  'family:update-adult': ({ adultId, ...changes }) => ({
    adult: updateAdult(requireDb(), adultId, changes),
  }),
  'family:preview-void-adult': ({ adultId, date }) => ({
    consequence: previewVoidAdult(requireDb(), adultId, date),
  }),
  'family:void-adult': ({ adultId, reason, confirmed }) => {
    voidAdult(requireDb(), adultId, reason, { confirmed });
    return { ok: true };
  },
  'family:set-phone': ({ adultId, ...phone }) => {
    setPhone(requireDb(), adultId, phone);
    return { adult: requireAdult(requireDb(), adultId) };
  },
  'family:preview-remove-phone': ({ phoneId }) => ({
    consequence: previewRemovePhone(requireDb(), phoneId),
  }),
  'family:remove-phone': ({ phoneId, reason, confirmed }) => {
    removePhone(requireDb(), phoneId, reason, { confirmed });
    return { ok: true };
  },

  'family:pickup': ({ studentId, date }) => pickupOn(requireDb(), studentId, date),
  'family:set-pickup': (input) => {
    setPickupStatus(requireDb(), input);
    return pickupOn(requireDb(), input.studentId, input.from);
  },

  'family:notes': ({ studentId }) => ({
    notes: listFamilyNotes(requireDb(), studentId),
    custodyFlag: hasCustodyFlag(requireDb(), studentId),
  }),
  'family:add-note': (input) => ({ note: addFamilyNote(requireDb(), input) }),
  'family:void-note': ({ noteId, reason }) => {
    voidFamilyNote(requireDb(), noteId, reason);
    return { ok: true };
  },
  'family:medical': ({ studentId }) => ({ contacts: listMedicalContacts(requireDb(), studentId) }),
  'family:set-medical': (input) => ({ contact: setMedicalContact(requireDb(), input) }),
  'family:remove-medical': ({ id, reason }) => {
    removeMedicalContact(requireDb(), id, reason);
    return { ok: true };
  },

  'family:pattern': ({ studentId, yearId }) => ({ pattern: readPattern(requireDb(), studentId, yearId) }),
  'family:set-pattern': (input) => ({ pattern: setPattern(requireDb(), input) }),
  'family:preview-pattern': ({ from, days, ...pattern }) => ({
    preview: previewPatternChange(requireDb(), pattern, { from, days }),
  }),
  'family:set-override': (input) => ({ override: setOverride(requireDb(), input) }),
  'family:preview-clear-override': ({ overrideId, yearId }) => ({
    preview: previewClearOverride(requireDb(), overrideId, yearId),
  }),
  'family:clear-override': ({ overrideId, reason }) => {
    clearOverride(requireDb(), overrideId, reason);
    return { ok: true };
  },
  'family:overrides': ({ studentId, from, to }) => ({
    overrides: liveOverrides(requireDb(), studentId, from, to),
  }),
  'family:dismissal': ({ studentId, yearId, date }) => ({
    dismissal: dismissalOn(requireDb(), studentId, yearId, date),
    onPaper: dismissalsForDocuments(requireDb(), [studentId], yearId, date)(studentId).text,
  }),

  'family:log-contact': (input) => ({ entries: logContact(requireDb(), input) }),
  'family:contacts': ({ studentId, limit }) => ({
    entries: listContactEntries(requireDb(), studentId, limit),
  }),
  'family:individualize': ({ entryId, ...changes }) => ({
    entry: individualizeEntry(requireDb(), entryId, changes),
  }),
  'family:correct-contact': ({ entryId, ...correction }) => ({
    entry: correctContactEntry(requireDb(), entryId, correction),
  }),
  'family:void-contact': ({ entryId, reason }) => {
    voidContactEntry(requireDb(), entryId, reason);
    return { ok: true };
  },
  'family:staleness': (input) => ({ rows: sectionStaleness(requireDb(), input) }),

  'family:sheet-freshness': ({ studentId, sectionId = '', yearId, asOf }) => ({
    freshness: sheetFreshnessFor(requireDb(), { studentId, sectionId, yearId, asOf }),
  }),
} satisfies Handlers<keyof FamilyReplies>;
