import type { DocumentTemplates } from '../templates';

export const attendanceTemplates = {} satisfies Partial<DocumentTemplates>;
