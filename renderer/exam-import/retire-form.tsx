import { useState } from 'react';
import type { RememberedList, RememberedMatch } from '#shared/exam-import/replies';
import {
  RETIRE_REASON_EXAMPLE,
  RETIRE_REASON_LABEL,
  reasonRefusal,
  retiredNow,
  retireExplained,
  scoresStay,
} from '#shared/exam-import/sentences';
import { IPC } from '#shared/ipc/channels';
import { invokeMain } from '../common/client';
import { EntryForm } from '../common/entry-form';
import { TextField } from '../common/fields';
import { errorMessage, usePress } from '../common/press';

interface RetireFormProps {
  match: RememberedMatch;
  examClass: string;
  onKeep: () => void;
  onDone: (sentence: string, now: RememberedList) => void;
}

export function RetireForm({ match, examClass, onKeep, onDone }: RetireFormProps) {
  const { linkId, fileName, studentName, holding } = match;
  const [reason, setReason] = useState('');
  const { press, answerFor, busy } = usePress<'retire'>();
  const refusal = reasonRefusal(reason);
  const reasonId = `retire-${linkId}`;
  const stays = scoresStay(studentName, holding);

  const retire = async () => {
    try {
      const now = await invokeMain(IPC.examRememberedRetire, { linkId, reason: reason.trim() });
      onDone(`${retiredNow(fileName, studentName)} ${stays}`, now);
    } catch (failure) {
      // If the match was retired elsewhere, the new list has no form for it. So the list shows the message, not this form.
      const now = await invokeMain(IPC.examRememberedList);
      const isLive = now.classes.some(({ live }) => live.some((other) => other.linkId === linkId));
      if (isLive) throw failure;
      onDone(errorMessage(failure), now);
    }
  };
  return (
    <EntryForm
      inCard
      refusal={refusal === undefined ? null : { sentence: refusal, focus: reasonId }}
      confirm="Retire this match"
      busy={busy()}
      afterPress={answerFor('retire')}
      onSubmit={() => void press('retire', retire)}
      opened={{ startAt: reasonId, leave: 'Keep this match', onLeave: onKeep }}
    >
      <div>
        <p>{retireExplained(fileName, studentName, examClass)}</p>
        <p className="hint">{stays}</p>
      </div>
      <TextField
        id={reasonId}
        label={RETIRE_REASON_LABEL}
        hint={RETIRE_REASON_EXAMPLE}
        value={reason}
        onChange={setReason}
      />
    </EntryForm>
  );
}
