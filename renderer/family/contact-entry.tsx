import { isDraft, isIndividualized } from '#shared/family/contacts';
import type { ContactTone } from '#shared/family/kinds';
import type { ContactCorrection, ContactEntry } from '#shared/family/replies';
import { IPC } from '#shared/ipc/channels';
import { dayOf } from '#shared/print/freshness';
import { endSentence } from '#shared/text/sentence';
import type { Ask } from '../common/ask-panel';
import { invokeMain } from '../common/client';
import { limitsOf } from '../common/limits';
import { RecordRow } from '../common/record-row';
import { firstWords } from './card';

export const Tone = ({ tone }: { tone: ContactTone }) => (
  <span className={tone === 'concern' ? 'tag warn' : 'tag'}>{tone}</span>
);

export function ContactRow({ entry, ask }: { entry: ContactEntry; ask: Ask }) {
  const { occurredAt, method, direction, tone, summary, topics, recipients, edits } = entry;
  const day = dayOf(occurredAt);
  const spokenTo = recipients.map(({ name }) => name).join(', ');
  const isWritten = isIndividualized(entry);
  return (
    <RecordRow
      about={
        <>
          <Tone tone={tone} />{' '}
          <span className="hint">{[day, method, direction, spokenTo].filter(Boolean).join(' · ')}</span>{' '}
          {topics.map((topic) => (
            <span className="tag" key={topic}>
              {topic}
            </span>
          ))}
          {isWritten ? (
            <p className="said-to">{summary}</p>
          ) : (
            <p className="hint">Not written up yet — it does not count as contact until it is.</p>
          )}
          {edits.map((edit) => (
            <p className="hint" key={edit.id}>
              {describeCorrection(edit)}
            </p>
          ))}
          <SharedNote {...entry} />
        </>
      }
    >
      {isWritten ? (
        <button
          type="button"
          className="link"
          aria-label={`Add a correction to “${firstWords(summary ?? '')}”…`}
          onClick={() => askForCorrection(ask, entry)}
        >
          Add a correction…
        </button>
      ) : (
        <button type="button" className="btn in-row" onClick={() => askForWriteUp(ask, entry)}>
          Write it up…
        </button>
      )}
      <button
        type="button"
        className="link"
        aria-label={`Remove the contact logged on ${day}…`}
        onClick={() => askToRemove(ask, entry)}
      >
        remove…
      </button>
    </RecordRow>
  );
}

function describeCorrection({ editedAt, reason, previousSummary }: ContactCorrection): string {
  const corrected = endSentence(`Corrected ${dayOf(editedAt)}${reason ? ` — ${reason}` : ''}`);
  return `${corrected} Previously: “${previousSummary || 'nothing written'}”`;
}

/** The note of the whole call. It is shown in the entry of each child that the call was about. */
function SharedNote({ commonNote, linkedCount }: Pick<ContactEntry, 'commonNote' | 'linkedCount'>) {
  if (!commonNote) return null;
  if (isDraft({ commonNote })) return <p className="hint">Drafted from a behavior entry.</p>;
  return (
    <>
      <p className="hint">Shared note for all {linkedCount} children on this call — stays in the app</p>
      <p className="private-note">{commonNote}</p>
    </>
  );
}

const askForWriteUp = (ask: Ask, { id: entryId, summary }: ContactEntry) =>
  ask({
    aria: 'Writing up what was said about this child',
    title: 'What was said about this child',
    keeps: 'This is the only part of the entry that ever leaves the app. Everything else on it is yours.',
    fields: [
      {
        id: 'contact-write-up',
        kind: 'long',
        label: 'What was discussed about this child?',
        missing: 'what was said',
        existing: summary ?? '',
        ...limitsOf(IPC.familyCorrectContact, 'summary'),
      },
    ],
    confirm: 'Save the write-up',
    run: (typed) => invokeMain(IPC.familyIndividualize, { entryId, summary: typed['contact-write-up'] }),
  });

const askForCorrection = (ask: Ask, { id: entryId, summary }: ContactEntry) =>
  ask({
    aria: 'Correcting what was said',
    title: 'Correct what was said about this child',
    keeps:
      'The wording as it stands stays on the record beneath the correction, with today’s date. The corrected wording is what counts as contact and what prints where this entry prints.',
    fields: [
      {
        id: 'contact-corrected',
        kind: 'long',
        label: 'The corrected wording',
        missing: 'the corrected wording',
        existing: summary ?? '',
        ...limitsOf(IPC.familyCorrectContact, 'summary'),
      },
      {
        id: 'contact-corrected-why',
        kind: 'long',
        label: 'Why the correction? (kept on the record beside it)',
        optional: true,
        ...limitsOf(IPC.familyCorrectContact, 'reason'),
      },
    ],
    confirm: 'Record the correction',
    run: (typed) => {
      const reason = typed['contact-corrected-why'].trim();
      return invokeMain(IPC.familyCorrectContact, {
        entryId,
        summary: typed['contact-corrected'],
        ...(reason && { reason }),
      });
    },
  });

const askToRemove = (ask: Ask, { id: entryId }: ContactEntry) =>
  ask({
    aria: 'Removing a contact-log entry',
    title: 'Take this entry off the count',
    keeps:
      'The entry stays on the record with your reason beside it. It stops counting towards when this family was last spoken to, which is what an entry logged against the wrong call was quietly doing.',
    fields: [
      {
        id: 'contact-removal-why',
        kind: 'long',
        label: 'Why is this entry coming off?',
        missing: 'a reason',
        ...limitsOf(IPC.familyVoidContact, 'reason'),
      },
    ],
    confirm: 'Take it off the count',
    run: (typed) =>
      invokeMain(IPC.familyVoidContact, { entryId, reason: typed['contact-removal-why'].trim() }),
  });
