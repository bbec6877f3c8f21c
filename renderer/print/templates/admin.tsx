import type { DocumentTemplates } from '../templates';

export const adminTemplates = {} satisfies Partial<DocumentTemplates>;
