import { IPC } from '#shared/ipc/channels';
import type { CycleDayRemovalPreview } from '#shared/schedule/replies';
import { invokeMain } from '../common/client';
import { Consequence } from '../common/consequence';
import { useDraft } from '../common/draft';
import { EntryForm } from '../common/entry-form';
import { ChoiceField, DateField } from '../common/fields';
import { Notice } from '../common/notice';
import { type Press, useOwnPress } from '../common/press';

/** The id of the field for the date from which a change counts. */
export const EFFECTIVE = 'rotation-changes-on';

interface RemoveCycleDayProps {
  /** The id of the cycle day. */
  id: string;
  preview: CycleDayRemovalPreview;
  asOf: string;
  actions: Press;
  onClose: () => void;
}

/** Removes a day from the rotation. Before that, the teacher decides what happens to its pull-outs. */
export function RemoveCycleDay({ id, preview, asOf, actions, onClose }: RemoveCycleDayProps) {
  const { press, answerFor, busy } = useOwnPress(actions);
  const { draft, field, change } = useDraft(`take-out-${id}`, { moveTo: '', endOn: '' });
  const { label, uses, otherDays, refusal, keeps, changes } = preview;
  if (refusal)
    return (
      <Notice kind="warn">
        <p>{refusal}</p>
        <button type="button" className="btn" onClick={onClose}>
          Keep this day
        </button>
      </Notice>
    );

  const undecided = uses.length > 0 && !draft.moveTo && !draft.endOn;
  const takeOut = () =>
    press('take out', async () => {
      const plan = draft.moveTo ? { remapTo: draft.moveTo } : draft.endOn ? { endOn: draft.endOn } : {};
      await invokeMain(IPC.scheduleRemoveCycleDay, { cycleDayId: id, asOf, ...plan });
      onClose();
      return `${label} is out of the rotation — dates now fall on different days, past weeks included.`;
    });

  return (
    <EntryForm
      inCard
      title={`Take ${label} out of the rotation`}
      refusal={
        !asOf
          ? { sentence: 'Say above what date the change takes effect on.', focus: EFFECTIVE }
          : undecided
            ? {
                sentence:
                  'Say what happens to the sessions that run on this day: move them to another day, or give them a date to end on. They cannot simply be left where a day used to be.',
                focus: field('moveTo').id,
              }
            : null
      }
      waitsForPress
      confirm="Take it out of the rotation"
      busy={busy('take out')}
      afterPress={answerFor('take out')}
      onSubmit={() => void takeOut()}
      opened={{
        startAt: uses.length > 0 ? field('moveTo').id : `take-out-${id}-keeps`,
        leave: 'Keep this day',
        onLeave: onClose,
        label: `Taking ${label} out of the rotation`,
      }}
    >
      {uses.map(({ name, students }) => (
        <p key={`${name} ${students}`}>
          <b>{name}</b> runs on it —{' '}
          {students.length > 0 ? `${students.join(', ')} would lose a slot.` : 'nobody is in it.'}
        </p>
      ))}
      <Consequence id={`take-out-${id}-keeps`} keeps={keeps} changes={changes} />
      {uses.length > 0 && (
        <>
          <ChoiceField
            label="Move them to"
            choose="— or end them instead —"
            options={otherDays.map((other) => ({ value: other.id, label: other.label }))}
            {...field('moveTo')}
            onChange={(moveTo) => change({ moveTo, endOn: '' })}
          />
          <DateField
            label="Or end them on"
            disabled={draft.moveTo !== ''}
            hint={
              draft.moveTo
                ? 'These sessions are moving to another day, so they do not need an end date. Choose “or end them instead” above if you would rather stop them.'
                : undefined
            }
            {...field('endOn')}
            onChange={(endOn) => change({ endOn, moveTo: '' })}
          />
        </>
      )}
    </EntryForm>
  );
}
