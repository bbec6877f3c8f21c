import { useState } from 'react';
import type { PulloutSchedule } from '#shared/pullout/replies';
import { useAskPanel } from '../common/ask-panel';
import { closing } from '../common/closing';
import { EmptyState } from '../common/empty-state';
import { usePress } from '../common/press';
import { AddPullOut } from './add-pull-out';
import { ScheduleRow } from './schedule-row';
import type { Editing, InView } from './view';

interface SchedulesProps extends InView {
  schedules: PulloutSchedule[] | undefined;
  onChanged: () => Promise<void>;
}

/** The year's services and groups, and the form that adds one. */
export function Schedules({ schedules, onChanged, ...view }: SchedulesProps) {
  const { ask, panel } = useAskPanel(onChanged);
  const editing: Editing = { ...view, actions: usePress(onChanged), ask };
  const [correcting, setCorrecting] = useState<string | null>(null);
  return (
    <>
      <section className="card schedules">
        {schedules?.length === 0 && (
          <EmptyState
            kind="allClear"
            message="No services on file."
            detail="Services added here drive the weekly grid, the conflict map and the “who is out right now” list."
          />
        )}
        <ul className="rows wordy">
          {schedules?.map((schedule) => (
            <ScheduleRow
              key={schedule.id}
              {...editing}
              schedule={schedule}
              correcting={correcting === schedule.id}
              onCorrect={(opens) => setCorrecting(opens ? schedule.id : closing(schedule.id))}
            />
          ))}
        </ul>
      </section>
      <AddPullOut {...editing} />
      {panel}
    </>
  );
}
