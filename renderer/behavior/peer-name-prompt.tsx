import { useEffect, useId } from 'react';
import type { PeerRosterEntry } from '#shared/behavior/peer-refs';
import type { PlainNameReport } from '#shared/behavior/replies';
import { ReasonedButton, ReasonLineToolbar } from '../common/buttons';
import { FocusTrap } from '../common/focus-trap';
import { Notice } from '../common/notice';
import { usePress } from '../common/press';
import { peerNames } from './mentions';

export const PEER_FIELD_WORDS: Record<PlainNameReport['field'], string> = {
  narrative: 'What happened',
  action: 'Action taken',
  involvement: 'an involvement note',
};

/**
 * Main reports which text of an entry contains a name. These are the names of the texts in the drafts of the behavior logger
 * and the correction form.
 */
export const DRAFT_NAMES = { narrative: 'narrative', action: 'actionTaken', involvement: 'note' } as const;

interface PeerNamePromptProps {
  reports: readonly PlainNameReport[];
  roster: readonly PeerRosterEntry[];
  onConvert: () => void;
  /** If this rejects, the prompt shows the error message. */
  onSaveAnyway: () => Promise<unknown>;
}

const matchedIn = (reports: readonly PlainNameReport[]) => [
  ...new Set(reports.flatMap(({ hits }) => hits.map(({ matched }) => matched))),
];

/**
 * Asks what to do about a text in which another child's name was typed. That text is not saved yet, and nothing of it is
 * lost.
 */
export function PeerNamePrompt({ reports, roster, onConvert, onSaveAnyway }: PeerNamePromptProps) {
  const { press, answerFor, busy } = usePress<'anyway'>();
  const names = peerNames(roster);
  const firstAnswer = useId();
  // Takes the focus, unless the teacher is already writing the next note or entry in a panel above this one.
  useEffect(() => {
    if (!document.activeElement?.closest('[aria-modal="true"]'))
      document.getElementById(firstAnswer)?.focus();
  });
  return (
    <div className="scrim">
      <FocusTrap
        className="panel"
        role="dialog"
        aria-modal="true"
        aria-label="Convert student names"
        data-half-typed
        onKeyDown={(event) => {
          if (event.key !== 'Escape' || busy()) return;
          event.stopPropagation();
          onConvert();
        }}
      >
        <h2>Another student is named here</h2>
        <p>
          This entry names <b>{matchedIn(reports).join(', ')}</b> as plain text. Typing <code>@</code> and
          picking the student instead makes printed copies show initials automatically.
        </p>
        <ul>
          {reports.map((report) => {
            const { field, ownerStudentId } = report;
            const owner = ownerStudentId && names.get(ownerStudentId);
            return (
              <li key={`${field} ${ownerStudentId}`}>
                In {PEER_FIELD_WORDS[field] ?? field}
                {owner && ` for ${owner}`}: {matchedIn([report]).join(', ')}
              </li>
            );
          })}
        </ul>
        <Notice kind="warn">
          If you save without converting, the entry is kept exactly as you wrote it — but every printed copy
          will leave out all of its text until the names are converted. Nothing is lost; it just does not
          leave the app.
        </Notice>
        <ReasonLineToolbar>
          <button id={firstAnswer} type="button" className="btn main" disabled={busy()} onClick={onConvert}>
            Go back and convert
          </button>
          <ReasonedButton
            reason={null}
            busy={busy()}
            afterPress={answerFor('anyway')}
            onClick={() => void press('anyway', onSaveAnyway)}
          >
            Save anyway, keep it out of print
          </ReasonedButton>
        </ReasonLineToolbar>
      </FocusTrap>
    </div>
  );
}
