import type { Builders } from '../document';

export const conferencesDocuments = {} satisfies Partial<Builders>;
