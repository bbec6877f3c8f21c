import { adminDocuments } from './builders/admin';
import { attendanceDocuments } from './builders/attendance';
import { behaviorDocuments } from './builders/behavior';
import { conferencesDocuments } from './builders/conferences';
import { documentsDocuments } from './builders/documents';
import { familyDocuments } from './builders/family';
import { formsDocuments } from './builders/forms';
import { gradebookDocuments } from './builders/gradebook';
import { groupsDocuments } from './builders/groups';
import { lostTimeDocuments } from './builders/losttime';
import { pulloutDocuments } from './builders/pullout';
import { recoveryCardDocument } from './builders/recovery-card';
import { seatingDocuments } from './builders/seating';
import { subfolderDocuments } from './builders/subfolder';
import { supportDocuments } from './builders/support';
import type { Builders, BuiltDocument, DocumentParams } from './document';

const BUILDERS: Builders = {
  ...recoveryCardDocument,
  ...gradebookDocuments,
  ...supportDocuments,
  ...pulloutDocuments,
  ...attendanceDocuments,
  ...behaviorDocuments,
  ...lostTimeDocuments,
  ...groupsDocuments,
  ...seatingDocuments,
  ...familyDocuments,
  ...documentsDocuments,
  ...subfolderDocuments,
  ...conferencesDocuments,
  ...formsDocuments,
  ...adminDocuments,
};

const builders = new Map<string, (params: DocumentParams) => BuiltDocument>(Object.entries(BUILDERS));

/** Reads a document's data from the stores of the feature that owns it. */
export function buildPrintPayload(templateId: string, params: DocumentParams): BuiltDocument {
  const build = builders.get(templateId);
  return build ? build(withoutBlanks(params)) : { payload: {}, params: {} };
}

const withoutBlanks = (params: DocumentParams): DocumentParams =>
  Object.fromEntries(Object.entries(params).filter(([, value]) => value !== ''));
