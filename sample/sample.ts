import type { Channel } from '#shared/ipc/channels';
import type { Payload, Reply } from '#shared/ipc/contract';
import type { GradingPeriod, SchoolYear, Subject } from '#shared/year/replies';
import type { Calendar } from './calendar';
import type { Random } from './random';

/** `looking`: one class of 28, in October. `measuring`, for benchmarks: six classes of 35, on the last day of the year. */
export type Size = 'looking' | 'measuring';

/** Calls a channel as a screen would, but returns the answer at once. If the call is refused, throws the error. */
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

/** Passed to the function of each feature, which adds the feature's records. */
export interface Sample extends Pick<Calendar, 'holidays'> {
  size: Size;
  ask: Ask;
  /** Runs `work` with the clock at this date and time, which its records then have as their time stamp. */
  at<T>(date: string, time: string, work: () => T): T;
  /**
   * Each feature has random numbers of its own. So if one of them draws more numbers, the others still get the same ones.
   */
  random: Random;
  year: SchoolYear;
  periods: GradingPeriod[];
  /** The school days so far. The last one is today. */
  days: string[];
  /** The school days after today. */
  daysAhead: string[];
  today: string;
  classes: SampleClass[];
}
