import { IPC } from '#shared/ipc/channels';
import { EmptyState } from '../common/empty-state';
import { useLoad } from '../common/load';
import { useMinute } from '../common/minute';
import type { ProfileTabProps } from '../common/profile-tab-props';
import { OverdueTag, whatItAsks } from './about-form';

/** Shows the forms that a child still owes, on the overview of the profile. */
export function FormsStrip({ profile, yearId }: ProfileTabProps) {
  const { today } = useMinute();
  const { data, error, loading } = useLoad(
    IPC.formsOwedBy,
    yearId ? { studentId: profile.student.id, yearId, asOf: today } : null,
  );
  if (error)
    return (
      <section className="card">
        <h2>Forms</h2>
        <p>Forms could not be read just now.</p>
      </section>
    );
  if (!data) return loading && <div className="awaited" />;
  const { owed } = data;
  return (
    <section className="card">
      <h2>Forms {owed.length > 0 && <span className="tag warn">{owed.length} outstanding</span>}</h2>
      {owed.length === 0 && <EmptyState kind="allClear" message="Nothing outstanding." />}
      <ul className="rows">
        {owed.map((form) => (
          <li key={form.formId}>
            <div>
              <b>{form.title}</b> {form.overdue && <OverdueTag dueDate={form.dueDate} today={today} />}
              <p className="hint">
                due {form.dueDate}
                {whatItAsks(form)}
              </p>
            </div>
          </li>
        ))}
      </ul>
    </section>
  );
}
