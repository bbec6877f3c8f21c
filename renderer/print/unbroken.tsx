import type { ReactNode } from 'react';

/** A date or a number that is read in one go, behind what it belongs to. */
export const Unbroken = ({ children }: { children: ReactNode }) =>
  children && (
    <>
      {' · '}
      <span className="unbroken">{children}</span>
    </>
  );
