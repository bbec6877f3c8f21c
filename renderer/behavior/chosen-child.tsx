import type { PeerRosterEntry } from '#shared/behavior/peer-refs';
import { IPC } from '#shared/ipc/channels';
import { displayName, type StudentName } from '#shared/roster/names';
import { CheckField } from '../common/fields';
import { limitsOf } from '../common/limits';
import { MentionField } from './mention-field';
import { peerNames } from './mentions';

/** A child on the entry that the teacher is writing, with the details that concern only this child. */
export interface Involved {
  student: { id: string } & StudentName;
  note: string;
  contacted: boolean;
}

interface ChosenChildProps extends Involved {
  /** The id of the text field. */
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
      {/*
       * Shown beside the name, but last in the tab order. After choosing a child, the teacher may press Tab and type on.
       * That must not remove the child.
       */}
      <button type="button" className="link" aria-label={`remove ${name}`} onClick={onRemove}>
        remove
      </button>
    </fieldset>
  );
}
