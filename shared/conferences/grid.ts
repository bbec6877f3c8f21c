import { minutesOf, toTime } from '../schedule/day';
import { byText } from '../text/order';

/** Calculates the slots that can be booked in a round, which is a period of parent conferences. Slots are never stored. */

export const MIN_SLOT_MINUTES = 5;
export const MAX_SLOT_MINUTES = 120;

export interface Slot {
  date: string;
  /** `HH:MM` */
  start: string;
  end: string;
}

export interface RoundConfig {
  from: string;
  to: string;
  slotMinutes: number;
  bufferMinutes: number;
  /** The times when the teacher is available. */
  windows: readonly Slot[];
  breaks: readonly Slot[];
}

const byStart = (a: Slot, b: Slot) => byText(a.date, b.date) || byText(a.start, b.start);

export const overlap = (a: Slot, b: Slot): boolean => a.date === b.date && a.start < b.end && b.start < a.end;

/** Returns sentences about what is wrong with a round. Its slots can be booked all the same. */
export function validateRound({
  from,
  to,
  slotMinutes,
  bufferMinutes,
  windows,
  breaks,
}: RoundConfig): string[] {
  const problems: string[] = [];
  if (to < from) problems.push('The round ends before it starts.');
  if (slotMinutes < MIN_SLOT_MINUTES || slotMinutes > MAX_SLOT_MINUTES)
    problems.push(`A slot is between ${MIN_SLOT_MINUTES} and ${MAX_SLOT_MINUTES} minutes.`);
  if (bufferMinutes < 0) problems.push('A buffer cannot be negative.');
  for (const { date, start, end } of windows) {
    if (end <= start) problems.push(`The window on ${date} ends before it starts.`);
    if (date < from || date > to) problems.push(`The window on ${date} is outside the round's dates.`);
  }
  for (const date of new Set(windows.map((window) => window.date))) {
    const inOrder = slotsOn(windows, date).toSorted(byStart);
    if (inOrder.some(({ start }, place) => start < (inOrder[place - 1]?.end ?? '')))
      problems.push(`Two windows on ${date} overlap.`);
  }
  for (const { date, start, end } of breaks)
    if (end <= start) problems.push(`The break on ${date} ends before it starts.`);
  return problems;
}

/** No slot ends after its window. After a break, the next slot starts as soon as the break ends. */
export function generateSlots({
  from,
  to,
  slotMinutes,
  bufferMinutes,
  windows,
  breaks,
}: RoundConfig): Slot[] {
  const open = windows.filter(({ date }) => from <= date && date <= to).toSorted(byStart);
  return open.flatMap(({ date, start, end }) => {
    const pauses = slotsOn(breaks, date).toSorted(byStart);
    const slots: Slot[] = [];
    let cursor = minutesOf(start);
    while (cursor + slotMinutes <= minutesOf(end)) {
      const slot = { date, start: toTime(cursor), end: toTime(cursor + slotMinutes) };
      const pause = pauses.find((each) => overlap(each, slot));
      if (pause) {
        cursor = minutesOf(pause.end);
      } else {
        slots.push(slot);
        cursor += slotMinutes + bufferMinutes;
      }
    }
    return slots;
  });
}

export const slotsOn = <Entry extends Slot>(slots: readonly Entry[], date: string): Entry[] =>
  slots.filter((slot) => slot.date === date);

export const slotDates = (slots: readonly Slot[]): string[] =>
  [...new Set(slots.map(({ date }) => date))].sort(byText);

export const isOnGrid = (slots: readonly Slot[], date: string, start: string): boolean =>
  slots.some((slot) => slot.date === date && slot.start === start);
