import type { CSSProperties, ReactNode } from 'react';

interface StandingLineProps {
  id?: string;
  /** How many lines of text it keeps room for. */
  lines: 2 | 3;
  level?: 'quiet' | 'warn' | 'refusal';
  children: ReactNode;
}

/** A remark under a field that comes and goes while the teacher types, without moving the form. */
export function StandingLine({ id, lines, level = 'quiet', children }: StandingLineProps) {
  return (
    <div className="standing hint" id={id} role="status" style={{ '--lines': lines } as CSSProperties}>
      {level === 'quiet' && children}
      {level === 'warn' && <b>{children}</b>}
      {level === 'refusal' && <span className="wrong">{children}</span>}
    </div>
  );
}
