import type { Builders } from '../document';

export const subfolderDocuments = {} satisfies Partial<Builders>;
