import type { Channel } from '#shared/ipc/channels';
import type { Payload, Reply } from '#shared/ipc/contract';
import type { GradingPeriod, SchoolYear, Subject } from '#shared/year/replies';
import type { Calendar } from './calendar';
import type { Random } from './random';

/** `looking`: one class of 28, in October. `measuring`: six classes of 35, on the last day of the year. */
export type Size = 'looking' | 'measuring';

/** Asks a channel as a screen would, and gets its answer at once. A refusal is thrown. */
export type Ask = <C extends Channel>(channel: C, payload?: Payload<C>) => Reply<C>;

export interface Child {
  id: string;
  first_name: string;
  last_name: string;
}

export interface SampleClass {
  id: string;
  name: string;
  subjects: Subject[];
  children: Child[];
}

/** What each feature gets to add its records to. */
export interface Sample extends Pick<Calendar, 'holidays'> {
  size: Size;
  ask: Ask;
  /** Does this at another moment than this morning: what it writes is stamped then. */
  at<T>(date: string, time: string, work: () => T): T;
  /** The feature's own: what one feature draws changes nothing for another. */
  random: Random;
  year: SchoolYear;
  periods: GradingPeriod[];
  /** The days with school so far, today the last of them. */
  days: string[];
  /** The days with school that are still to come. */
  daysAhead: string[];
  today: string;
  classes: SampleClass[];
}
