import { IPC } from '#shared/ipc/channels';
import { useLoad } from '../common/load';
import { Notice } from '../common/notice';

interface EventConflictsProps {
  yearId: string;
  date: string;
  start: string;
  end: string;
}

/** Lists the children who would be at a pull-out during an event. This is only a warning: the event can still be added. */
export function EventConflicts(proposal: EventConflictsProps) {
  const { date, start, end } = proposal;
  const { data, error } = useLoad(IPC.pulloutEventConflicts, date && start && end ? proposal : null);
  if (!data?.students.length || error) return null;
  const { students, services } = data;
  return (
    <section aria-label="Who would be out of this">
      <Notice kind="warn">
        <b>{students.length === 1 ? '1 child' : `${students.length} children`} would be out of this.</b>
        <ul>
          {services.map(({ name, students: children }) => (
            <li key={name}>
              <b>{name}</b> — {children.join(', ')}
            </li>
          ))}
        </ul>
        <p className="hint">
          Put it on anyway if that is the plan. This is a heads-up, not a rule — but the provider may be
          expecting them.
        </p>
      </Notice>
    </section>
  );
}
