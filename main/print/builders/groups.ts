import type { Builders } from '../document';

export const groupsDocuments = {} satisfies Partial<Builders>;
