/**
 * What the last screens were told, by question: the next one begins with it, and asks all the same. Whatever she does may
 * change it, so it is forgotten with every press that ends.
 */
export const knownAnswers = new Map<string, unknown>();
