import { daysBetween, todayIso } from '#shared/time';
import { weekdayName } from '#shared/week';
import { useToday } from './minute';

/**
 * Returns the date for a note, which has no date field: the day on which it was begun, even if it is saved after the
 * weekend. Returns an empty text for an empty note.
 */
export const noteDate = (text: string, begunOn: string): string => text && (begunOn || todayIso());

/** Returns the `notedOn` of a request. It is left out if the note was begun today. */
export const notedOnIfEarlier = (begunOn: string): { notedOn?: string } =>
  begunOn && begunOn < todayIso() ? { notedOn: begunOn } : {};

/** Says on which day the note was begun, if that was not today. */
export function NoteDateHint({ begunOn }: { begunOn: string }) {
  const today = useToday();
  if (!begunOn || begunOn >= today) return null;
  const day = daysBetween(begunOn, today) < 7 ? weekdayName(begunOn) : begunOn;
  return <p className="reason">{`You began this on ${day}. It is filed under that day.`}</p>;
}
