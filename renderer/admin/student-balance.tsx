import { useState } from 'react';
import type { LedgerEntry, StudentStanding } from '#shared/admin/replies';
import { IPC } from '#shared/ipc/channels';
import { formatCents } from '#shared/text/money';
import { ReasonedButton } from '../common/buttons';
import { invokeMain } from '../common/client';
import { intoSight } from '../common/focus';
import { type Press, usePress } from '../common/press';
import { RecordRow } from '../common/record-row';
import { EntryFields, useEntryDraft } from './ledger-entry';
import type { TabProps } from './tab-props';

interface PanelProps extends StudentStanding {
  collectionId: string;
  onChanged: () => Promise<unknown>;
  onDone: TabProps['onDone'];
}

/**
 * Shows what one child has paid and still owes, with a ledger to open. What the teacher types into the ledger is kept for
 * this child and collection, also when the list of children is loaded again.
 */
export function StudentBalance({ collectionId, onChanged, onDone, ...standing }: PanelProps) {
  const { studentId, name, balanceCents, paidCents, entries } = standing;
  const [isOpen, setOpen] = useState(false);
  const actions = usePress(onChanged);
  const draft = useEntryDraft(studentId, collectionId);
  return (
    <RecordRow
      about={
        <div className="standing">
          <b>{name}</b>
          {balanceCents > 0 ? (
            <span className="tag warn">{formatCents(balanceCents)} owing</span>
          ) : (
            <span className="tag">settled</span>
          )}
          <span className="hint">{formatCents(paidCents)} in</span>
        </div>
      }
      below={
        isOpen && (
          <div className="ledger" ref={intoSight}>
            <ul>
              {entries.map((entry) => (
                <LedgerLine key={entry.id} entry={entry} actions={actions} onDone={onDone} />
              ))}
            </ul>
            <EntryFields {...{ collectionId, studentId, entries, draft, actions }} />
          </div>
        )
      }
    >
      <button
        type="button"
        className="btn in-row"
        aria-label={`Ledger for ${name}`}
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
      >
        {isOpen ? 'Close' : 'Ledger'}
      </button>
    </RecordRow>
  );
}

/** "2026-10-05 · payment (check #118) $15.00 — paid late" */
function describeEntry(entry: LedgerEntry): string {
  const { date, kind, method, checkNumber, amountCents, reason } = entry;
  const how = method ? ` (${method}${checkNumber ? ` #${checkNumber}` : ''})` : '';
  return `${date} · ${kind}${how} ${formatCents(amountCents)}${reason ? ` — ${reason}` : ''}`;
}

interface LedgerLineProps {
  entry: LedgerEntry;
  actions: Press;
  onDone: TabProps['onDone'];
}

function LedgerLine({ entry, actions: { press, busy, answerFor }, onDone }: LedgerLineProps) {
  const { id, voidedAt, voidReason } = entry;
  const line = describeEntry(entry);
  if (voidedAt)
    return (
      <li className="hint">
        <span>
          <s>{line}</s> · VOIDED: {voidReason}
        </span>
      </li>
    );
  const voidIt = () =>
    press(id, async () => {
      await invokeMain(IPC.moneyVoidEntry, { entryId: id, reason: 'entered in error' });
      onDone('Voided. The line stays on the ledger, struck through.');
    });
  return (
    <li>
      {line}
      <ReasonedButton
        className="link"
        aria-label={`Void ${line}`}
        reason={null}
        busy={busy(id)}
        afterPress={answerFor(id)}
        onClick={voidIt}
      >
        Void
      </ReasonedButton>
    </li>
  );
}
