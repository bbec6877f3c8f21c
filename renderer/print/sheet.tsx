import { Fragment, type ReactNode } from 'react';

interface SheetProps {
  title?: string;
  /** Short facts under the title. Empty ones are left out. */
  meta?: ReactNode[];
  /** Who may have this document, and where to keep it. If it has several pages, each of them repeats the first sentence. */
  handling?: string | undefined;
  /** Printed above the horizontal line, for what has to be seen first. */
  note?: ReactNode;
  /**
   * If the document has several pages, each repeats the title, with this text beside it. Pass the child's name, from the
   * payload, unless the title contains it. False removes the line, for a page that hangs on the wall or is cut up.
   */
  foot?: string | false | undefined;
  className?: string;
  children: ReactNode;
}

/** A document, or one copy of it. The README in this folder lists what it can contain and where pages may break. */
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
