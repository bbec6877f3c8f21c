import type { Builders } from '../document';

export const lostTimeDocuments = {} satisfies Partial<Builders>;
