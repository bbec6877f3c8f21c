import type { ScoreStatus } from '../../grades/math';
import { formatHundredths, MAX_HUNDREDTHS } from '../../grades/units';
import { monthDayText } from '../../text/dates';
import { toLocalIso } from '../../time';

/** The program that writes the results files, by the name that the teacher knows. All texts take the name from here. */
export const OTHER_PROGRAM = 'Quennet';

export const NOTHING_CHANGED = 'Nothing was changed.';

/** The content of one gradebook cell. Points are in hundredths. */
export type CellValue =
  { kind: 'blank' } | { kind: 'points'; hundredths: number } | { kind: 'status'; status: ScoreStatus };

export const BLANK: CellValue = { kind: 'blank' };

/** Returns a date such as "2 October 2026". If `iso` is no date, returns it unchanged. */
export function readableDate(iso: string): string {
  const [, year, month, day] = /^(\d{4})-(\d{2})-(\d{2})$/.exec(iso) ?? [];
  if (year === undefined) return iso;
  return `${monthDayText(`${month}-${day}`) || `${Number(day)} ${month}`} ${year}`;
}

/** Returns a time such as "2 October 2026 at 2:05 pm", in the time zone of this computer. */
export function readableInstant(instant: string): string {
  const moment = new Date(instant);
  if (Number.isNaN(moment.getTime())) return instant;
  const hours = moment.getHours();
  const minutes = String(moment.getMinutes()).padStart(2, '0');
  const clock = `${hours % 12 || 12}:${minutes} ${hours < 12 ? 'am' : 'pm'}`;
  return `${readableDate(toLocalIso(moment).slice(0, 10))} at ${clock}`;
}

export const points = (hundredths: number): string => formatHundredths(hundredths);

/** The most points that one gradebook cell can hold. */
export const MOST_POINTS = points(MAX_HUNDREDTHS);

export const quoted = (text: string): string => `“${text.length > 60 ? `${text.slice(0, 59)}…` : text}”`;

/** Returns for example "40", "blank" or "excused". */
export function cellWord(cell: CellValue): string {
  if (cell.kind === 'blank') return 'blank';
  if (cell.kind === 'points') return points(cell.hundredths);
  return cell.status === 'not-assessed' ? 'not assessed' : cell.status;
}
