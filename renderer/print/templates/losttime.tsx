import type { DocumentTemplates } from '../templates';

export const lostTimeTemplates = {} satisfies Partial<DocumentTemplates>;
