/**
 * Whether an entry counts as contact with a family about their own child. A note that went home to all families does not.
 */
export function isIndividualized({ summary }: { summary?: string | null }): boolean {
  return Boolean(summary?.trim());
}

/** Stored in `commonNote`, to mark a contact that was drafted from a behavior record. */
export const draftMark = (behaviorEntryId: string) => `behavior:${behaviorEntryId}`;

/** Checks the whole note, because a note by the teacher can begin with "behavior:" as well. */
export function isDraft({ commonNote }: { commonNote: string | null }): boolean {
  return /^behavior:\S+$/.test(commonNote ?? '');
}
