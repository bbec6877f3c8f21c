import type { DocumentTemplates } from '../templates';

export const documentsTemplates = {} satisfies Partial<DocumentTemplates>;
