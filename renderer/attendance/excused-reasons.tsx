import { ATTENDANCE_REASONS, REASON_LABELS, type ReasonMapping } from '#shared/attendance/kinds';
import { IPC } from '#shared/ipc/channels';
import { RefusalHint } from '../common/buttons';
import { invokeMain } from '../common/client';
import { Disclosure } from '../common/disclosure';
import { CheckField } from '../common/fields';
import { useOptimisticChoice } from '../common/optimistic-choice';
import { usePress } from '../common/press';

/** Sets which reasons count as excused by default. A change applies only to absences that are recorded afterwards. */
export function ExcusedReasons({
  mapping,
  reload,
}: {
  mapping: ReasonMapping;
  reload: () => Promise<unknown>;
}) {
  const { press, answerFor } = usePress<'mapping'>(reload);
  const { justChosen, show } = useOptimisticChoice<ReasonMapping>();
  const choose = (choice: Partial<ReasonMapping>) =>
    void show(
      choice,
      press('mapping', () => invokeMain(IPC.attendanceSetMapping, { mapping: choice })),
    );
  return (
    <Disclosure title="Which reasons count as excused">
      <p className="hint">
        Your school's rule, not ours. Changing one of these sets the default for absences you record{' '}
        <b>from now on</b> — it never rewrites a day already taken. To change one of those, use the
        excused/unexcused word on the row itself.
      </p>
      <div className="excused-reasons">
        {ATTENDANCE_REASONS.map((reason) => (
          <CheckField
            key={reason}
            label={REASON_LABELS[reason]}
            checked={justChosen[reason] ?? mapping[reason]}
            onChange={(excused) => choose({ [reason]: excused })}
          />
        ))}
      </div>
      <RefusalHint sentence={answerFor('mapping')} />
    </Disclosure>
  );
}
