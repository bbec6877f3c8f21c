// biome-ignore-all lint/suspicious/noArrayIndexKey: two lines can read the same, and nothing on paper moves
import './subfolder.css';
import type { ReactNode } from 'react';
import type { PageIdentity } from '#shared/subfolder/print';

/** Shared by the pages of the substitute's packet and the emergency kit. */

/** Returns the facts under the heading. Each page is its own document: if it fits on a sheet, it says "page 1 of 1". */
export const identityOf = (
  { teacherName, sectionName, yearLabel, printedOn, printedAt }: Partial<PageIdentity>,
  day: string | undefined,
): ReactNode[] => [
  teacherName,
  sectionName,
  yearLabel,
  day,
  <>
    printed {printedOn} {printedAt}
    <span className="only-page"> · page 1 of 1</span>
  </>,
];

export const CUSTODY = 'Custody on file — see office.';

export const CriticalFlags = ({ flags }: { flags: { description: string; action: string | null }[] }) =>
  flags.map(({ description, action }, index) => (
    <p key={index}>
      <b>{description}</b>
      {action && ` — ${action}`}
    </p>
  ));
