import type { DocumentTemplates } from '../templates';

export const groupsTemplates = {} satisfies Partial<DocumentTemplates>;
