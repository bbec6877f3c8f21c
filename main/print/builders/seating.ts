import type { Builders } from '../document';

export const seatingDocuments = {} satisfies Partial<Builders>;
