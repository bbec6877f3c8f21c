import type { MissedBlock } from '#shared/pullout/replies';
import { EmptyState } from '../common/empty-state';
import { CHOOSE, ChoiceField } from '../common/fields';
import { ListTable } from '../common/list-table';
import type { InView } from './view';

interface PerStudentProps extends InView {
  chosen: string;
  onChoose: (studentId: string) => void;
  missed: MissedBlock[] | undefined;
}

/** The blocks that one child misses in a week. */
export function PerStudent({ roster, chosen, onChoose, missed }: PerStudentProps) {
  return (
    <section className="card stack">
      <ChoiceField
        id="missing-student"
        label="Student"
        inline
        choose={CHOOSE}
        options={roster}
        value={chosen}
        onChange={onChoose}
      />
      {!chosen && <p className="hint">Choose a student to see what their pull-outs cost them.</p>}
      {missed?.length === 0 && (
        <EmptyState
          kind="allClear"
          message="Nothing missed this week."
          detail="A child pulled out during a lesson shows up here so you know what to catch them up on."
        />
      )}
      <ListTable
        label="Missed this week"
        rows={missed ?? []}
        keyOf={({ blockId }) => blockId}
        columns={[
          ['Block', ({ blockLabel }) => blockLabel],
          ['Times', ({ times }) => times, 'figure'],
          ['Minutes', ({ minutes }) => minutes, 'figure'],
          ['Because of', ({ causes }) => causes.join(', ')],
        ]}
      />
    </section>
  );
}
