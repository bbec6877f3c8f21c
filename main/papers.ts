import { adminDocuments } from './admin/papers';
import { attendanceDocuments } from './attendance/papers';
import { behaviorDocuments } from './behavior/papers';
import { conferencesDocuments } from './conferences/papers';
import { documentsDocuments } from './documents/papers';
import { familyDocuments } from './family/papers';
import { formsDocuments } from './forms/papers';
import { gradebookDocuments } from './gradebook/papers';
import { groupsDocuments } from './groups/papers';
import { lostTimeDocuments } from './losttime/papers';
import type { Builders, BuiltDocument, DocumentParams } from './print/document';
import type { BuildDocument } from './print/request';
import { pulloutDocuments } from './pullout/papers';
import { seatingDocuments } from './seating/papers';
import { recoveryCardDocument } from './shell/papers';
import { subfolderDocuments } from './subfolder/papers';
import { supportDocuments } from './support/papers';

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

export const buildPrintPayload: BuildDocument = (templateId, params) => {
  const build = builders.get(templateId);
  return build ? build(withoutBlanks(params)) : { payload: {}, params: {} };
};

const withoutBlanks = (params: DocumentParams): DocumentParams =>
  Object.fromEntries(Object.entries(params).filter(([, value]) => value !== ''));
