import type { ReactNode } from 'react';
import { ReasonLineToolbar } from '../common/buttons';

/** A row of a list: what it is about, its buttons, and under them whatever they have to say. */
export function RecordRow({ about, children }: { about: ReactNode; children?: ReactNode }) {
  return (
    <li className="record">
      <ReasonLineToolbar className="record-line">
        <div>{about}</div>
        {children}
      </ReasonLineToolbar>
    </li>
  );
}
