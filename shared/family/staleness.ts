import { byText } from '../text/order';
import { daysBetween } from '../time';
import { isIndividualized } from './contacts';
import type { ContactTone } from './kinds';
import type { LastContact, StalenessFlag, StalenessRow } from './replies';

/** Calculates how long ago each family was last spoken to about their own child. */

export const DEFAULT_STALE_WEEKS = 6;

export interface ContactRecord {
  entryId: string;
  studentId: string;
  date: string;
  tone: ContactTone;
  summary: string | null;
  recipientIds: readonly string[];
}

interface StalenessSettings {
  staleWeeks: number;
  /** The first day of the school year. */
  periodFrom: string;
  /** The last day of the school year. */
  periodTo: string;
}

/** Returns the entries that count as contact about this child up to a date, the latest last. */
export const countedContacts = (
  studentId: string,
  records: readonly ContactRecord[],
  asOf: string,
): ContactRecord[] =>
  records
    .filter((record) => record.studentId === studentId && record.date <= asOf && isIndividualized(record))
    .sort((a, b) => byText(a.date, b.date));

export function stalenessFor(
  studentId: string,
  records: readonly ContactRecord[],
  knownAdultIds: readonly string[],
  asOf: string,
  { staleWeeks, periodFrom, periodTo }: StalenessSettings,
): Omit<StalenessRow, 'name' | 'adults' | 'bans'> {
  const counted = countedContacts(studentId, records, asOf);
  const since = (last: ContactRecord | undefined): LastContact => ({
    lastContact: last?.date ?? null,
    daysSince: last ? daysBetween(last.date, asOf) : null,
  });
  const last = counted.at(-1);
  const { lastContact, daysSince } = since(last);

  const flags: StalenessFlag[] = [];
  if (daysSince === null) flags.push('zero-ytd', 'no-contact');
  else if (daysSince > staleWeeks * 7) flags.push('no-contact');
  // If the last contact was about a concern, nothing has followed the concern yet. How long ago that was does not matter.
  if (last?.tone === 'concern') flags.push('concern-unanswered');

  return {
    studentId,
    lastContact,
    lastTone: last?.tone ?? null,
    daysSince,
    countThisPeriod: counted.filter(({ date }) => periodFrom <= date && date <= periodTo).length,
    flags,
    perAdult: knownAdultIds.map((adultId) => ({
      adultId,
      ...since(counted.findLast(({ recipientIds }) => recipientIds.includes(adultId))),
    })),
  };
}

/** Sorted by the last contact, longest ago first. Families without any contact come before all others. */
export function stalenessForSection(
  studentIds: readonly string[],
  records: readonly ContactRecord[],
  adultsByStudent: ReadonlyMap<string, readonly string[]>,
  asOf: string,
  settings: StalenessSettings,
): Omit<StalenessRow, 'name' | 'adults' | 'bans'>[] {
  const days = ({ daysSince }: LastContact) => daysSince ?? Number.MAX_SAFE_INTEGER;
  return studentIds
    .map((id) => stalenessFor(id, records, adultsByStudent.get(id) ?? [], asOf, settings))
    .sort((a, b) => days(b) - days(a));
}
