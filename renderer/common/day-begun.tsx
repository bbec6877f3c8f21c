import { daysBetween, todayIso } from '#shared/time';
import { weekdayName } from '#shared/week';
import { useToday } from './minute';

/** A note has no date to choose. It is about the day on which it was begun, also when it is filed after the weekend. */
export const dayBegun = (text: string, begunOn: string): string => text && (begunOn || todayIso());

/** What the request says of it: nothing as long as that day is today. */
export const notedWhenBegun = (begunOn: string): { notedOn?: string } =>
  begunOn && begunOn < todayIso() ? { notedOn: begunOn } : {};

/** Says so once that day is over. */
export function DayBegun({ begunOn }: { begunOn: string }) {
  const today = useToday();
  if (!begunOn || begunOn >= today) return null;
  const day = daysBetween(begunOn, today) < 7 ? weekdayName(begunOn) : begunOn;
  return <p className="reason">{`You began this on ${day}. It is filed under that day.`}</p>;
}
