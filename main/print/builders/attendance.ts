import type { Builders } from '../document';

export const attendanceDocuments = {} satisfies Partial<Builders>;
