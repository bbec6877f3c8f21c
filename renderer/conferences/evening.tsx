import { type CSSProperties, type ReactNode, useState } from 'react';
import { weekdayName } from '#shared/week';
import { Disclosure } from '../common/disclosure';

interface EveningProps {
  date: string;
  /** The day is over, and the teacher has recorded how each of its conferences ended. */
  isDone: boolean;
  slotCount: number;
  children: () => ReactNode;
}

/** One day of the grid, folded if nothing is left to do on it. */
export function Evening({ date, isDone, slotCount, children }: EveningProps) {
  // Decided only when the evening is first shown. It must not fold while the teacher records how its last conference ended.
  const [isFolded] = useState(isDone);
  if (isFolded)
    return (
      <section className="card" aria-label={date}>
        <Disclosure
          title={
            <span>
              {date} <span className="hint">{weekdayName(date)} · closed out</span>
            </span>
          }
        >
          {children}
        </Disclosure>
      </section>
    );
  const space = { '--slots': slotCount } as CSSProperties;
  return (
    <section className="card evening" aria-label={date} style={space}>
      <div className="card-head">
        <h2>{date}</h2>
        <span className="hint">{weekdayName(date)}</span>
      </div>
      {children()}
    </section>
  );
}
