import type { PulloutSchedule } from '#shared/pullout/replies';
import { useAskPanel } from '../common/ask-panel';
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
            <ScheduleRow key={schedule.id} {...editing} schedule={schedule} />
          ))}
        </ul>
      </section>
      <AddPullOut {...editing} />
      {panel}
    </>
  );
}
