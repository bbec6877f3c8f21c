import type { DocumentTemplates } from '../templates';

export const subfolderTemplates = {} satisfies Partial<DocumentTemplates>;
