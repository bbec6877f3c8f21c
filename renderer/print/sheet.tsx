import { Fragment, type ReactNode } from 'react';

interface SheetProps {
  title?: string;
  /** Short facts under the title. What is empty is left out. */
  meta?: ReactNode[];
  /** Who may have this paper, and where it is kept. Its first sentence is repeated on every page. */
  handling?: string | undefined;
  /** What has to be read first, above the rule. */
  note?: ReactNode;
  /**
   * On a paper of several pages each one repeats the title. This stands beside it: the child's name, from the payload,
   * where the title does not hold it. False is for what hangs on the wall or is cut up.
   */
  foot?: string | false | undefined;
  className?: string;
  children: ReactNode;
}

/** A document, or one copy of it. The README beside this file says what can stand on it and where pages may break. */
export function Sheet({ title, meta = [], handling, note, foot, className = '', children }: SheetProps) {
  const facts = meta.filter(Boolean);
  const repeated = [title, foot, handling?.split('. ')[0]].filter(Boolean).join(' · ');
  return (
    <article className={`sheet-letter ${className}`} data-foot={foot === false ? undefined : repeated}>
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
      {handling && <p className="heed">{handling}</p>}
      {note}
      {title && <hr />}
      {children}
    </article>
  );
}
