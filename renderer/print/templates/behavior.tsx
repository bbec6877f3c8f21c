import type { DocumentTemplates } from '../templates';

export const behaviorTemplates = {} satisfies Partial<DocumentTemplates>;
