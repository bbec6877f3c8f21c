import type { ReactNode } from 'react';

/** Adds a date or a phone number after a text. It moves to the next line as a whole. */
export const Unbroken = ({ children }: { children: ReactNode }) =>
  children && (
    <>
      {' · '}
      <span className="unbroken">{children}</span>
    </>
  );
