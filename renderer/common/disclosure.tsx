import { ChevronRight } from 'lucide-react';
import type { ReactNode } from 'react';

/** Something most people will not need, behind its heading. */
export function Disclosure({ title, children }: { title: ReactNode; children: ReactNode }) {
  return (
    <details>
      <summary>
        <ChevronRight className="icon" aria-hidden="true" />
        {title}
      </summary>
      <div className="disclosed">{children}</div>
    </details>
  );
}
