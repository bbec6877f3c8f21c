import type { Builders } from '../document';

export const adminDocuments = {} satisfies Partial<Builders>;
