import type { Grain, Lost } from './totals';

/** Minutes as a number and in words. */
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
      /** How many were captured while they lasted, and how many were written down later. */
      timedEntries: number;
      enteredEntries: number;
    };
  };
}
