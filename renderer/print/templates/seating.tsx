import type { DocumentTemplates } from '../templates';

export const seatingTemplates = {} satisfies Partial<DocumentTemplates>;
