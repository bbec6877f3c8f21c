import type { ComponentType } from 'react';

/** A results file that main holds open. */
export interface OpenedResults {
  token: string;
  fileName: string;
  preview: unknown;
}

interface Opening {
  onOpened: (results: OpenedResults) => void;
}

/** The exam import, for which the gradebook is the host. Each part appears once it is put here. */
export const EXAM_RESULTS: {
  /** The card that opens a results file. */
  Door?: ComponentType<Opening>;
  RememberedMatches?: ComponentType<Opening>;
  /** Takes the place of the whole gradebook while a file is open. */
  Import?: ComponentType<{ opened: OpenedResults; onFinished: () => void }>;
} = {};
