import type { Builders } from '../document';

export const behaviorDocuments = {} satisfies Partial<Builders>;
