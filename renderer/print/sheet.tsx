import { Fragment, type ReactNode } from 'react';

interface SheetProps {
  title?: ReactNode;
  /** Short facts under the title. What is empty is left out. */
  meta?: (string | null | undefined | false)[];
  /** What has to be read first, above the rule. */
  note?: ReactNode;
  className?: string;
  children: ReactNode;
}

/** A document, or one copy of it. `paper.css` says what can stand on it and where pages may break. */
export function Sheet({ title, meta = [], note, className = '', children }: SheetProps) {
  const facts = meta.filter(Boolean);
  return (
    <article className={`sheet-letter ${className}`}>
      {title && <h1>{title}</h1>}
      {facts.length > 0 && (
        <p className="meta">
          {facts.map((fact, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: nothing on paper moves
            <Fragment key={index}>
              {index > 0 && ' · '}
              <span>{fact}</span>
            </Fragment>
          ))}
        </p>
      )}
      {note}
      {title && <hr />}
      {children}
    </article>
  );
}
