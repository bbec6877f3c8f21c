import './projector-overlay.css';
import type { ReactNode } from 'react';
import { FullWindowDialog } from './full-window-dialog';

interface ProjectedProps {
  title: string;
  subtitle?: ReactNode;
  className?: string;
  onClose: () => void;
  children: ReactNode;
}

/**
 * Fills the program's own window with something for the class to read. This has nothing to do with the separate projector
 * window.
 */
export function Projected({ title, subtitle, className = '', onClose, children }: ProjectedProps) {
  return (
    <FullWindowDialog label={title} className={`projected ${className}`} onClose={onClose}>
      <header>
        <div>
          <h1>{title}</h1>
          {subtitle && <p className="hint">{subtitle}</p>}
        </div>
        <button type="button" className="btn" onClick={onClose}>
          Close (Esc)
        </button>
      </header>
      {children}
    </FullWindowDialog>
  );
}

interface ProjectorOverlayProps extends Omit<ProjectedProps, 'className' | 'children'> {
  columns: readonly { key: string; label: string; names: readonly string[] }[];
}

/** Shows lists of names side by side, such as those of groups or jobs. */
export function ProjectorOverlay({ columns, ...projected }: ProjectorOverlayProps) {
  return (
    <Projected {...projected}>
      {columns.length === 0 && <p>Nothing to show yet.</p>}
      <div className="columns">
        {columns.map(({ key, label, names }) => (
          <section key={key}>
            <h2>{label}</h2>
            <ul>
              {(names.length > 0 ? names : ['—']).map((name, place) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: two children can go by one name
                <li key={place}>{name}</li>
              ))}
            </ul>
          </section>
        ))}
      </div>
    </Projected>
  );
}
