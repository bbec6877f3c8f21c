import type { Grain, Lost } from './totals';

/** `label` has the minutes in words, such as "1 h 25 min". */
type Told = Lost & { label: string };

export interface LostTimeDocuments {
  'lost-time-summary': {
    payload: Record<never, never>;
    params: {
      schoolName: string;
      teacherName: string;
      yearLabel: string;
      scopeLabel: string;
      from: string;
      to: string;
      grain: Grain;
      totalMinutes: number;
      totalLabel: string;
      totalEntries: number;
      buckets: (Told & { key: string })[];
      categories: (Told & { name: string; percent: number })[];
      notableDays: { date: string; minutes: number; label: string; categories: string[] }[];
      /** The number of entries that were timed live. */
      timedEntries: number;
      /** The number of entries that were added afterwards. */
      enteredEntries: number;
    };
  };
}
