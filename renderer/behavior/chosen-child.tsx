import type { PeerRosterEntry } from '#shared/behavior/peer-refs';
import { IPC } from '#shared/ipc/channels';
import { displayName, type StudentName } from '#shared/roster/names';
import { CheckField } from '../common/fields';
import { limitsOf } from '../common/limits';
import { MentionField } from './mention-field';
import { peerNames } from './mentions';

/** A child on the entry that is being written, and what is about this child alone. */
export interface Involved {
  student: { id: string } & StudentName;
  note: string;
  contacted: boolean;
}

interface ChosenChildProps extends Involved {
  /** Of the text about this child alone. */
  id: string;
  roster: readonly PeerRosterEntry[];
  onChange: (changes: Partial<Involved>) => void;
  onRemove: () => void;
}

export function ChosenChild({ id, student, note, contacted, roster, onChange, onRemove }: ChosenChildProps) {
  const name = peerNames(roster).get(student.id) ?? displayName(student);
  return (
    <fieldset className="chosen-child form" aria-label={name}>
      <b>{name}</b>
      <MentionField
        id={id}
        label="This student’s part in it"
        rows={2}
        {...limitsOf(IPC.behaviorCreate, 'entry', 'narrative')}
        value={note}
        onChange={(text) => onChange({ note: text })}
        roster={roster}
        without={[student.id]}
      />
      <CheckField
        label="Family contacted"
        checked={contacted}
        onChange={(ticked) => onChange({ contacted: ticked })}
      />
      {/* Shown beside the name, but reached last: whoever types on after choosing a child must not take the child off again. */}
      <button type="button" className="link" aria-label={`remove ${name}`} onClick={onRemove}>
        remove
      </button>
    </fieldset>
  );
}
