import type { ReactNode } from 'react';

/** Says what is loading. Appears only if that takes long enough to be noticed. */
export function Waiting({ children }: { children: ReactNode }) {
  return (
    <section className="card waiting">
      <p>{children}</p>
    </section>
  );
}
