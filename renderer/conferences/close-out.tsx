/*
 * Records how a conference ended, with an optional note. Each button ends in `close`, which checks
 * the date, sends the status over IPC and then announces the result. If a contact entry is already
 * filed, the other outcomes first go through a question, and agreeing to it both records the new
 * status and voids that entry. The note is kept by the parent.
 */
import type { ClosingStatus } from '#shared/conferences/kinds';
import type { Appointment } from '#shared/conferences/replies';
import { IPC } from '#shared/ipc/channels';
import { todayIso } from '#shared/time';
import type { Ask } from '../common/ask-panel';
import { ReasonedButton, ReasonLineToolbar } from '../common/buttons';
import { invokeMain } from '../common/client';
import { LongTextField } from '../common/fields';
import type { Press } from '../common/press';
import type { InRound } from './view';

interface CloseOutProps extends Pick<InRound, 'sayDone'> {
  appointment: Appointment;
  /** What happened, as the teacher has typed it so far. */
  note: string;
  onNote: (note: string) => void;
  /** Shared with the whole panel, so that only one action runs at a time. */
  actions: Press;
  ask: Ask;
}

/**
 * Each value is at once the button text, the key of the press and the status sent. These buttons
 * need a booked time, which "Held" does not.
 */
const OUTCOMES: readonly ClosingStatus[] = ['no-show', 'rescheduled', 'cancelled'];

/**
 * Statuses without a sentence of their own fall back to the general one: 'cancelled' gives
 * "Recorded as cancelled."
 */
const told = (status: ClosingStatus) =>
  ({
    held: 'Held, and filed as a contact entry.',
    'no-show': 'Recorded as a no-show. No contact entry was written — nobody was spoken to.',
  })[status as string] ?? `Recorded as ${status}.`;

/** Records how a conference ended. */
export function CloseOut({ appointment, note, onNote, actions, ask, sayDone }: CloseOutProps) {
  const { id: appointmentId, startsAt, contactEntryId } = appointment;
  const { press, busy, answerFor } = actions;

  const close = async (status: ClosingStatus) => {
    // Without a time this is the empty string, which sorts before any date, so an unbooked
    // conference can still be recorded as held.
    const day = startsAt?.slice(0, 10) ?? '';
    // Compares ISO days as text, which sorts them by date. A conference later today passes, and
    // one tomorrow is refused before anything is sent. Rescheduling or cancelling ahead of time is
    // allowed.
    if ((status === 'held' || status === 'no-show') && day > todayIso())
      throw new Error(
        `This conference is not until ${day}. If you have met already, log that on the child’s Family tab.`,
      );
    // A blank note is left out of the request. Any other is sent as typed, without trimming.
    await invokeMain(IPC.conferenceClose, {
      appointmentId,
      status,
      ...(note.trim() && { outcomeNote: note }),
    });
    sayDone(told(status));
  };
  /** Records the new status and removes the contact entry that "Held" filed, since the conference did not take place. */
  const takeBack = (entryId: string, status: ClosingStatus) =>
    ask({
      aria: 'Before taking back “Held”',
      title: 'It was not held after all?',
      keeps: 'The contact entry that “Held” filed stays on the record, marked removed.',
      changes: ['It leaves the contact log, and no longer counts as contact with the family.'],
      fields: [],
      confirm: `Record it as ${status}`,
      run: async () => {
        // The status comes first: if `close` refuses, for instance a no-show for a future day, the
        // contact entry is left alone.
        await close(status);
        await invokeMain(IPC.familyVoidContact, { entryId, reason: `Not held after all: ${status}.` });
      },
    });

  return (
    <>
      <LongTextField
        id="what-happened"
        label="What happened (optional)"
        rows={2}
        value={note}
        onChange={onNote}
      />
      <ReasonLineToolbar>
        <ReasonedButton
          className="btn main"
          reason={null}
          busy={busy()}
          afterPress={answerFor('held')}
          onClick={() => press('held', () => close('held'))}
        >
          Held
        </ReasonedButton>
        {OUTCOMES.map((status) => (
          <ReasonedButton
            key={status}
            reason={
              startsAt
                ? null
                : 'Nothing can have become of a conference that has no time yet. Book it into a slot first.'
            }
            waitsForPress
            busy={busy()}
            afterPress={answerFor(status)}
            onClick={() =>
              contactEntryId ? takeBack(contactEntryId, status) : press(status, () => close(status))
            }
          >
            {status}
          </ReasonedButton>
        ))}
      </ReasonLineToolbar>
    </>
  );
}
