import type { WorstBlock } from '#shared/pullout/replies';
import { Notice } from '../common/notice';
import { monthAndDay, type View } from './view';

const SHOWN = 5;

/** The lessons that lose the most children to pull-outs. */
export function WorstBlocks({ worst, view }: { worst: readonly WorstBlock[]; view: View }) {
  if (worst.length === 0) return null;
  return (
    <Notice>
      <p>
        <b>{view === 'week' ? 'Worst blocks this week.' : 'Worst blocks this month.'}</b> Where you lose the
        most children — the don’t-teach-new-material-here list.
      </p>
      <ul>
        {worst.slice(0, SHOWN).map(({ date, blockId, blockLabel, start, end, studentsOut, breakdown }) => (
          <li key={`${date} ${blockId}`}>
            {monthAndDay(date)} {start}–{end} · <b>{studentsOut} out</b> of {blockLabel}{' '}
            <span className="hint">
              ({breakdown.map(({ name, count }) => `${name} ×${count}`).join(', ')})
            </span>
          </li>
        ))}
      </ul>
    </Notice>
  );
}
