import type { DocumentTemplates } from '../templates';

export const familyTemplates = {} satisfies Partial<DocumentTemplates>;
