import { useState } from 'react';
import { DocumentExit } from '../../common/document-exit';
import type { ProfileTabProps } from '../../common/profile-tab-props';
import { FormsStrip } from '../../forms';
import { InsightsStrip } from '../../insights';
import { HealthFlags } from './health-flags';

export function Overview(open: ProfileTabProps) {
  const { notes, healthFlags } = open.profile;
  const [newest] = notes;
  return (
    <div className="beside">
      <HealthFlags {...open} />
      <div className="stack">
        <section className="card">
          <h2>The 20-second read</h2>
          {!newest && healthFlags.length === 0 && <p>Nothing recorded yet.</p>}
          {newest && (
            <dl className="facts">
              <dt>Latest note</dt>
              <dd>
                {newest.body.slice(0, 120)} <span className="hint">{newest.noted_on}</span>
              </dd>
            </dl>
          )}
        </section>
        <InsightsStrip {...open} />
        <FormsStrip {...open} />
        {open.yearId && <ProfileDocuments {...open} yearId={open.yearId} />}
      </div>
    </div>
  );
}

function ProfileDocuments({ profile, yearId, periodId }: ProfileTabProps & { yearId: string }) {
  const [delivered, setDelivered] = useState<string | null>(null);
  const studentId = profile.student.id;
  return (
    <section className="card">
      <h2>Documents</h2>
      <div className="toolbar">
        <DocumentExit
          what="the grade detail"
          templateId="grade-summary"
          params={{ studentId, yearId, gradingPeriodId: periodId }}
          reason={
            periodId
              ? null
              : 'Grade detail covers one grading period, and none is chosen. Pick one on the Roster or Gradebook screen first.'
          }
          onDelivered={setDelivered}
        />
        <DocumentExit
          what="the attendance letter"
          templateId="attendance-letter"
          params={{ studentId, yearId }}
          onDelivered={setDelivered}
        />
      </div>
      {delivered && (
        <p className="hint" role="status">
          {delivered}
        </p>
      )}
    </section>
  );
}
