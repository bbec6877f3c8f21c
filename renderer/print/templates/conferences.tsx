import type { DocumentTemplates } from '../templates';

export const conferencesTemplates = {} satisfies Partial<DocumentTemplates>;
