import type { DocumentTemplates } from '../templates';

export const formsTemplates = {} satisfies Partial<DocumentTemplates>;
