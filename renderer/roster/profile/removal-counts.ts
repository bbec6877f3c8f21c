import type { RemovalCounts } from '#shared/roster/replies';

/** What is on a child's record, in one line: "12 scores, 1 attendance day, …". */
export function describeRemovalCounts(counts: RemovalCounts): string {
  const files = of(counts.files, 'file');
  return [
    of(counts.scores, 'score'),
    of(counts.attendanceDays, 'attendance day'),
    of(counts.behaviorEntries, 'behavior entry', 'behavior entries'),
    of(counts.healthFlags, 'health flag'),
    of(counts.notes, 'note'),
    counts.removedFilesKept > 0
      ? `${files} on the list; ${counts.removedFilesKept} removed, kept on this computer`
      : files,
    of(counts.adults, 'adult'),
    of(counts.designations, 'designation'),
    of(counts.accommodations, 'accommodation'),
    of(counts.familyNotes, 'family note'),
    of(counts.contactEntries, 'contact entry', 'contact entries'),
  ].join(', ');
}

const of = (count: number, one: string, many = `${one}s`) => `${count} ${count === 1 ? one : many}`;
