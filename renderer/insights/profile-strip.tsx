import { IPC } from '#shared/ipc/channels';
import { todayIso } from '#shared/time';
import { useLoad } from '../common/load';
import type { ProfileTabProps } from '../common/profile-tab-props';
import { Arithmetic } from './arithmetic';
import { detectorName } from './words';

/** The child’s insights, on the overview of the profile. */
export function InsightsStrip({ profile, yearId }: ProfileTabProps) {
  const studentId = profile.student.id;
  const { data, error, loading } = useLoad(
    IPC.insightsForStudent,
    yearId ? { studentId, yearId, asOf: todayIso() } : null,
  );
  if (!data && !error) return loading && <div className="awaited" />;
  const subjects = new Map(data?.subjects.map(({ id, name }) => [id, name]));
  return (
    <section className="card">
      <h2>Insights</h2>
      {error && <p className="hint">Insights could not be read just now.</p>}
      {!error && data?.cards.length === 0 && <p>Nothing has moved.</p>}
      {!error && data && (
        <ul className="rows wordy">
          {data.cards.map(({ key, detector, severity, subjectId, rules, from }) => (
            <li key={key}>
              <div>
                <p>
                  <span className={severity === 'high' ? 'tag danger' : 'tag warn'}>
                    {detectorName(detector)}
                  </span>
                  <b>{rules[0]?.headline}</b>
                  {subjects.has(subjectId ?? '') && ` — ${subjects.get(subjectId ?? '')}`}
                </p>
                <p className="hint">
                  <Arithmetic>{rules[0]?.math ?? ''}</Arithmetic>
                </p>
              </div>
              <span className="hint">since {from}</span>
            </li>
          ))}
        </ul>
      )}
    </section>
  );
}
