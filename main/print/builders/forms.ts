import type { Builders } from '../document';

export const formsDocuments = {} satisfies Partial<Builders>;
