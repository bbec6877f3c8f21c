import type { Builders } from '../document';

export const documentsDocuments = {} satisfies Partial<Builders>;
