import type { ReactNode } from 'react';
import type { Window } from '#shared/conferences/replies';
import { IPC } from '#shared/ipc/channels';
import { ReasonedButton } from '../common/buttons';
import { invokeMain } from '../common/client';
import { KEEPS_WORDS, useDraft } from '../common/draft';
import { EntryForm } from '../common/entry-form';
import { DateField } from '../common/fields';
import { usePress } from '../common/press';
import { RecordRow } from '../common/record-row';
import { useSteadyOrder } from '../common/steady-order';
import { FromUntil } from '../common/time-fields';
import type { InRound } from './view';

/** Edits the times when the teacher is available, and the breaks. The slots are calculated from them. */
export function RoundTimes({ round, reload }: InRound) {
  const { draft, field } = useDraft('round-times', {
    day: round.fromDate,
    ...{ from: '15:30', until: '18:00', breakFrom: '16:30', breakUntil: '16:45' },
  });
  const { press, answerFor, busy } = usePress(reload);
  const add = (
    channel: typeof IPC.conferenceAddWindow | typeof IPC.conferenceAddBreak,
    start: string,
    end: string,
  ) => press(channel, () => invokeMain(channel, { roundId: round.id, date: draft.day, start, end }));

  const row = (times: Window, remove: () => Promise<unknown>, label?: ReactNode) => (
    <RecordRow
      key={times.id}
      about={
        <>
          {times.date} · {times.start}–{times.end}
          {label && <> · {label}</>}
        </>
      }
    >
      <ReasonedButton
        className="btn in-row"
        aria-label={`Remove ${times.date}, ${times.start}–${times.end}`}
        reason={null}
        busy={busy(times.id)}
        afterPress={answerFor(times.id)}
        onClick={() => press(times.id, remove)}
      >
        Remove
      </ReasonedButton>
    </RecordRow>
  );

  return (
    <div className="beside">
      <section className="card">
        <h2>Evenings</h2>
        <EntryForm
          inCard
          confirm="Add this evening"
          busy={busy(IPC.conferenceAddWindow)}
          afterPress={answerFor(IPC.conferenceAddWindow)}
          onSubmit={() => add(IPC.conferenceAddWindow, draft.from, draft.until)}
          next={KEEPS_WORDS}
        >
          <DateField label="Day" required {...field('day')} />
          <div className="field-row">
            <FromUntil
              from={{ label: 'From', required: true, ...field('from') }}
              until={{ label: 'Until', required: true, ...field('until') }}
            />
          </div>
        </EntryForm>
        {round.windows.length === 0 && <p className="after-rows">No evenings yet.</p>}
        <ul className="rows after-rows">
          {useSteadyOrder(round.windows)?.map((window) =>
            row(window, () => invokeMain(IPC.conferenceRemoveWindow, { windowId: window.id })),
          )}
        </ul>
      </section>
      <section className="card">
        <h2>Breaks</h2>
        <EntryForm
          inCard
          quiet
          refusal={
            draft.day ? null : { sentence: 'Choose the day of the break first.', focus: field('day').id }
          }
          waitsForPress
          confirm={`Add a break on ${draft.day}`}
          busy={busy(IPC.conferenceAddBreak)}
          afterPress={answerFor(IPC.conferenceAddBreak)}
          onSubmit={() => add(IPC.conferenceAddBreak, draft.breakFrom, draft.breakUntil)}
          next={KEEPS_WORDS}
        >
          <div className="field-row">
            <FromUntil
              from={{ label: 'Break from', required: true, ...field('breakFrom') }}
              until={{ label: 'Break until', required: true, ...field('breakUntil') }}
            />
          </div>
        </EntryForm>
        {round.breaks.length === 0 && <p className="after-rows">No breaks.</p>}
        <ul className="rows after-rows">
          {useSteadyOrder(round.breaks)?.map((pause) =>
            row(pause, () => invokeMain(IPC.conferenceRemoveBreak, { breakId: pause.id }), pause.label),
          )}
        </ul>
      </section>
    </div>
  );
}
