/** What counts as contact with a family about their own child: a note that went home to everybody does not. */
export function isIndividualized({ summary }: { summary?: string | null }): boolean {
  return Boolean(summary?.trim());
}

/** Stands where the common note would, on a contact that was drafted from a behavior record. */
export const draftMark = (behaviorEntryId: string) => `behavior:${behaviorEntryId}`;

/** Not for a note of the teacher's own that happens to begin with the same word. */
export function isDraft({ commonNote }: { commonNote: string | null }): boolean {
  return /^behavior:\S+$/.test(commonNote ?? '');
}
