import type { ReactNode } from 'react';

/** Says what is on its way, once it takes long enough to be noticed. */
export function Waiting({ children }: { children: ReactNode }) {
  return (
    <section className="card waiting">
      <p>{children}</p>
    </section>
  );
}
