import { useState } from 'react';
import { IPC } from '#shared/ipc/channels';
import type { PulloutException, PulloutSchedule } from '#shared/pullout/replies';
import { ReasonedButton } from '../common/buttons';
import { invokeMain } from '../common/client';
import { useDraft } from '../common/draft';
import { EntryForm } from '../common/entry-form';
import { TextField } from '../common/fields';
import { limitsOf } from '../common/limits';
import { useOwnPress } from '../common/press';
import { RecordRow, useNeighbourTakesFocus } from '../common/record-row';
import { FromUntil } from '../common/time-fields';
import { Members } from './members';
import { endService, removeSchedule } from './questions';
import { cancelRefusal, describeSchedule, nameWithChild } from './sentences';
import type { Editing } from './view';

export function ScheduleRow({ schedule, ...editing }: Editing & { schedule: PulloutSchedule }) {
  const { yearId, date, actions, ask } = editing;
  const { id, scope, exceptions } = schedule;
  const name = nameWithChild(schedule);
  const [correcting, setCorrecting] = useState(false);
  const cancelling = `cancel ${id} on ${date}`;
  const cancel = () =>
    actions.press(cancelling, () =>
      invokeMain(IPC.pulloutAddException, {
        yearId,
        ...(scope === 'group' ? { groupId: id } : { serviceId: id }),
        kind: 'cancel',
        onDate: date,
      }),
    );

  return (
    <RecordRow
      about={
        <>
          <Heading {...schedule} />
          <Members {...editing} schedule={schedule} />
          <ul className="exceptions">
            {exceptions.map((exception) => (
              <ExceptionLine key={exception.id} {...editing} exception={exception} />
            ))}
          </ul>
        </>
      }
      instead={
        correcting && (
          <CorrectSchedule {...editing} schedule={schedule} onClose={() => setCorrecting(false)} />
        )
      }
    >
      <ReasonedButton
        className="btn in-row"
        reason={cancelRefusal(schedule, date)}
        waitsForPress
        busy={actions.busy(cancelling)}
        afterPress={actions.answerFor(cancelling)}
        onClick={cancel}
      >
        Cancel {date}
      </ReasonedButton>
      <button
        type="button"
        className="btn in-row"
        aria-label={`Correct ${name}…`}
        onClick={() => setCorrecting(true)}
      >
        Correct…
      </button>
      {scope === 'service' && schedule.effectiveUntil === null && (
        <button
          type="button"
          className="btn in-row"
          aria-label={`End ${name} on a date…`}
          onClick={() => ask(endService(schedule))}
        >
          Ended…
        </button>
      )}
      <button
        type="button"
        className="btn in-row"
        aria-label={`Take ${name} off the list…`}
        onClick={() => ask(removeSchedule(schedule))}
      >
        Remove…
      </button>
    </RecordRow>
  );
}

function Heading(schedule: PulloutSchedule) {
  return (
    <p>
      <span className="tag">{schedule.scope === 'group' ? 'group' : 'solo'}</span> <b>{schedule.name}</b>{' '}
      <span className="hint">{describeSchedule(schedule)}</span>
    </p>
  );
}

function ExceptionLine({ exception, actions }: Editing & { exception: PulloutException }) {
  const { id, kind, onDate, fromDate } = exception;
  const date = onDate ?? fromDate;
  return (
    <li ref={useNeighbourTakesFocus<HTMLLIElement>()}>
      <span className="tag warn">{date ? `${kind} ${date}` : kind}</span>
      <ReasonedButton
        className="link"
        aria-label={`Undo the ${kind} on ${date ?? 'this session'}`}
        reason={null}
        afterPress={actions.answerFor(id)}
        onClick={() => actions.press(id, () => invokeMain(IPC.pulloutRemoveException, { exceptionId: id }))}
      >
        undo
      </ReasonedButton>
    </li>
  );
}

function CorrectSchedule({
  schedule,
  onClose,
  actions,
}: Editing & { schedule: PulloutSchedule; onClose: () => void }) {
  const { id, scope, start, end } = schedule;
  const name = nameWithChild(schedule);
  const { press, answerFor, busy } = useOwnPress(actions);
  const { draft, field } = useDraft(`correction-${id}`, {
    start,
    end,
    provider: schedule.provider ?? '',
    location: schedule.location ?? '',
  });
  const save = async () => {
    const changes = {
      ...draft,
      provider: draft.provider.trim() || null,
      location: draft.location.trim() || null,
    };
    const saved = await press('save', () =>
      scope === 'group'
        ? invokeMain(IPC.pulloutUpdateGroup, { groupId: id, ...changes })
        : invokeMain(IPC.pulloutUpdateService, { serviceId: id, ...changes }),
    );
    if (saved) onClose();
  };

  return (
    <EntryForm
      inCard
      confirm="Save the correction"
      busy={busy('save')}
      afterPress={answerFor('save')}
      onSubmit={save}
      opened={{
        label: `Correcting ${name}`,
        startAt: field('start').id,
        leave: 'Leave it as it was',
        onLeave: onClose,
      }}
    >
      <Heading {...schedule} name={name} />
      <div className="field-row">
        <FromUntil
          from={{ label: 'Starts', required: true, ...field('start') }}
          until={{ label: 'Ends', required: true, ...field('end') }}
        />
        <TextField
          label="Provider"
          {...field('provider')}
          {...limitsOf(IPC.pulloutUpdateGroup, 'provider')}
        />
        <TextField label="Room" {...field('location')} {...limitsOf(IPC.pulloutUpdateGroup, 'location')} />
      </div>
      <p className="hint">
        A correction applies to every session, past ones included. If the time changes from some day on, end{' '}
        {scope === 'group'
          ? 'each child’s place in this group and add another group.'
          : 'this pull-out and add another one.'}
      </p>
    </EntryForm>
  );
}
