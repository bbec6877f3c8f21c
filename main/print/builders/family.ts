import type { Builders } from '../document';

export const familyDocuments = {} satisfies Partial<Builders>;
