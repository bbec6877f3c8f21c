import { useState } from 'react';
import { IPC } from '#shared/ipc/channels';
import type { PulloutSchedule, ScheduleMember } from '#shared/pullout/replies';
import { previousDate } from '#shared/week';
import { ReasonedButton } from '../common/buttons';
import { invokeMain } from '../common/client';
import { errorMessage } from '../common/press';
import { useNeighbourTakesFocus } from '../common/record-row';
import { endPlace, removePlace } from './questions';
import { chosenChild, type Editing } from './view';

type OfSchedule = Editing & { schedule: PulloutSchedule };

/** Who goes. A group's children come and go; a service has its one. */
export function Members(props: OfSchedule) {
  const { scope, members } = props.schedule;
  return (
    <ul className="members">
      {members.length === 0 && <li className="hint">nobody yet</li>}
      {members.map((member) => (
        <Member key={member.id ?? member.studentId} {...props} member={member} />
      ))}
      {scope === 'group' && <AddMember {...props} />}
    </ul>
  );
}

function Member({ member, schedule, actions, ask }: OfSchedule & { member: ScheduleMember }) {
  const { id: memberId, goesBy, until } = member;
  // Main refuses the first call with what the removal would do, and that is the question.
  const remove = (memberId: string) =>
    actions.press(memberId, () =>
      invokeMain(IPC.pulloutRemoveMembership, { memberId }).catch((warning) =>
        ask(removePlace(memberId, errorMessage(warning))),
      ),
    );

  return (
    <li ref={useNeighbourTakesFocus<HTMLLIElement>()}>
      <span>
        {goesBy}
        {until && <span className="hint"> · last day {previousDate(until)}</span>}
      </span>
      {memberId && !until && (
        <button
          type="button"
          className="link"
          aria-label={`End ${goesBy}’s membership…`}
          onClick={() => ask(endPlace(memberId, goesBy))}
        >
          ended attending…
        </button>
      )}
      {memberId && (
        <button
          type="button"
          className="link"
          aria-label={`Remove ${goesBy} from ${schedule.name}`}
          onClick={() => remove(memberId)}
        >
          was never in this
        </button>
      )}
    </li>
  );
}

function AddMember({ schedule: { id: groupId, name }, roster, date, actions }: OfSchedule) {
  const [chosen, choose] = useState('');
  const studentId = chosenChild(roster, chosen);
  const list = `add-to-${groupId}`;
  const add = () =>
    actions.press(list, async () => {
      await invokeMain(IPC.pulloutAddMember, { groupId, studentId, from: date });
      choose('');
    });

  return (
    <li className="add-member">
      <select
        id={list}
        aria-label={`Add a child to ${name}`}
        value={studentId}
        onChange={(event) => choose(event.target.value)}
      >
        <option value="">— add a child —</option>
        {roster.map(({ value, label }) => (
          <option key={value} value={value}>
            {label}
          </option>
        ))}
      </select>
      <ReasonedButton
        className="btn in-row"
        aria-label={`Add them to ${name} from ${date}`}
        reason={
          studentId
            ? null
            : 'Choose a child from the list first — this puts them in the group from the date shown.'
        }
        waitsForPress
        focusOnRefusal={list}
        busy={actions.busy(list)}
        afterPress={actions.answerFor(list)}
        onClick={add}
      >
        Add from {date}
      </ReasonedButton>
    </li>
  );
}
