import { type ComponentProps, useEffect, useRef, useState } from 'react';
import { INTERPRETER_STATES, MODALITIES, MODALITY_LABEL } from '#shared/conferences/kinds';
import type { Appointment } from '#shared/conferences/replies';
import { IPC } from '#shared/ipc/channels';
import { todayIso } from '#shared/time';
import type { Ask } from '../common/ask-panel';
import { ReasonedButton, ReasonLineToolbar } from '../common/buttons';
import { Chips } from '../common/chips';
import { invokeMain } from '../common/client';
import { DocumentExit } from '../common/document-exit';
import { EntryForm } from '../common/entry-form';
import { TextField, wordOptions } from '../common/fields';
import { useJustChosen } from '../common/just-chosen';
import { KeptText } from '../common/kept-text';
import { limitsOf } from '../common/limits';
import { useAnswer } from '../common/load';
import { Notice } from '../common/notice';
import { errorMessage, type Press, usePress } from '../common/press';
import { NameAndBan } from '../family';
import { CloseOut } from './close-out';
import type { Change } from './slip-question';
import { type InRound, momentText } from './view';

interface AppointmentPanelProps extends Pick<InRound, 'tell' | 'sayDone' | 'reload'> {
  appointment: Appointment;
  /** A conference about this child still needs a time. */
  isWaiting: boolean;
  /** What happened, as far as she has written it. */
  note: string;
  isFiled: boolean;
  onNote: (note: string) => void;
  /** Why it is being removed, as far as she has written it. */
  reason: string;
  onReason: (reason: string) => void;
  change: Change;
  ask: Ask;
  onClose: () => void;
}

interface Arrangement extends Pick<Appointment, 'modality' | 'interpreterState'> {
  /** The adults, by id. */
  coming: string[];
}

/** Who comes to one conference, how and where. */
export function AppointmentPanel(props: AppointmentPanelProps) {
  const { appointment, isWaiting, note, isFiled, onNote, reason, onReason } = props;
  const { change, ask, tell, sayDone, reload, onClose } = props;
  const { id: appointmentId, studentId, studentName, startsAt, recipients } = appointment;
  // The bans of every day, so that the conference can be moved without asking again.
  const family = useAnswer(studentId, async () => {
    const [{ adults }, { bans }] = await Promise.all([
      invokeMain(IPC.familyAdults, { studentId }),
      invokeMain(IPC.familyPickup, { studentId, date: todayIso() }),
    ]);
    return { adults, bans };
  });
  const panel = useRef<HTMLElement>(null);
  /** She may have opened another conference by the time that something is refused: then it is said above them all. */
  const orSaidAbove = <Where extends string>(own: Press<Where>): Press<Where> => ({
    ...own,
    press: (where, operation) =>
      own.press(where, async () => {
        try {
          return await operation();
        } catch (refusal) {
          if (!panel.current) tell(`Conference about ${studentName}: ${errorMessage(refusal)}`);
          throw refusal;
        }
      }),
  });
  const actions = orSaidAbove(usePress(reload));
  const { press, busy, answerFor } = actions;
  // Both parents come, by telephone: she does not wait between one chip and the next.
  const { justChosen, show } = useJustChosen<Arrangement>();
  const arrangement: Arrangement = {
    ...appointment,
    coming: recipients.map(({ adultId }) => adultId),
    ...justChosen,
  };
  const { coming, modality, interpreterState } = arrangement;
  // A text is sent because she presses something else, which must not be busy by then.
  const texts = orSaidAbove(usePress<'location' | 'language'>(reload));
  const [suggested, setSuggested] = useState<string | null>(null);
  const [removing, setRemoving] = useState(reason !== '');
  // All at once: what came above the buttons later would push one from under the mouse, and another one under it.
  const isHere = family.data !== undefined || family.error !== null;
  useEffect(() => {
    if (isHere) panel.current?.scrollIntoView({ block: 'nearest' });
  }, [isHere]);

  const update = (changes: object, changedHerMind?: () => void) =>
    change(
      (confirmed) => invokeMain(IPC.conferenceUpdateAppointment, { appointmentId, ...changes, ...confirmed }),
      changedHerMind,
    );

  const comesOrNot = (adultId: string) => {
    const others = coming.filter((id) => id !== adultId);
    const adultIds = others.length < coming.length ? others : [...coming, adultId];
    const chosen = press(adultId, () =>
      change((confirmed) =>
        invokeMain(IPC.conferenceSetRecipients, { appointmentId, adultIds, ...confirmed }),
      ),
    );
    void show({ coming: adultIds }, chosen);
  };
  // Somebody who was taken off the family since can still be taken off here.
  const { adults = [], bans = [] } = family.data ?? {};
  const removed = recipients.filter(({ adultId }) => !adults.some(({ id }) => id === adultId));
  const people = family.data
    ? [...adults, ...removed.map(({ adultId, name }) => ({ id: adultId, name }))]
    : [];

  /** Parents who come separately have a conference each, with its own slip. */
  const bookAnother = () =>
    press('another', async () => {
      await invokeMain(IPC.conferenceCreateAppointment, { roundId: appointment.roundId, studentId });
      sayDone(`${studentName} is on the not-booked list again. Choose a time for the other conference.`);
    });

  const suggest = () =>
    press('suggest', async () => {
      const { language } = await invokeMain(IPC.conferenceInterpreterSuggestion, { appointmentId });
      setSuggested(language);
      sayDone(
        language
          ? `Their preferred language is recorded as ${language}. Confirm it if that is right.`
          : 'No preferred language is recorded for these adults.',
      );
    });

  const unbook = () =>
    press('unbook', () =>
      change(async (confirmed) => {
        await invokeMain(IPC.conferenceSchedule, { appointmentId, date: null, start: null, ...confirmed });
        sayDone('Back on the not-booked list.');
      }),
    );
  const remove = () =>
    press('remove', async () => {
      await invokeMain(IPC.conferenceVoidAppointment, { appointmentId, reason });
      sayDone('Appointment removed. The slot is free again.');
      // She may have opened another one since.
      if (panel.current) onClose();
    });

  return (
    <section ref={panel} className="appointment form" aria-label={`Conference about ${studentName}`}>
      <h3>
        <bdi>{studentName}</bdi> — {momentText(startsAt)}
      </h3>
      {family.error && <Notice kind="error">{family.error}</Notice>}
      {isHere && (
        <>
          <Part heading="Who is coming">
            {family.data && people.length === 0 && <p>No adults on file for this child.</p>}
            {family.data && (
              <Chips
                label="Who is coming"
                chips={people.map((adult) => ({
                  value: adult.id,
                  label: <NameAndBan adult={adult} bans={bans} date={startsAt?.slice(0, 10) ?? todayIso()} />,
                }))}
                onPress={comesOrNot}
                also={(id) => ({ 'aria-pressed': coming.includes(id), afterPress: answerFor(id) })}
              >
                <ReasonedButton
                  className="btn in-row"
                  reason={isWaiting ? `${studentName} is on the not-booked list already.` : null}
                  waitsForPress
                  busy={busy()}
                  afterPress={answerFor('another')}
                  onClick={bookAnother}
                >
                  Book a separate conference
                </ReasonedButton>
              </Chips>
            )}
          </Part>
          <Part heading="How">
            <Chips
              label="How"
              chips={MODALITIES.map((value) => ({ value, label: MODALITY_LABEL[value] }))}
              chosen={modality}
              onPress={(modality) =>
                void show(
                  { modality },
                  press(modality, () => update({ modality })),
                )
              }
              also={(modality) => ({ afterPress: answerFor(modality) })}
            />
            <p className="hint">
              Phone and video are records of an arrangement. Orvane places no calls and makes no connections
              of any kind.
            </p>
          </Part>
          <KeptText
            id="location"
            label="Where / how to reach them"
            longest={limitsOf(IPC.conferenceUpdateAppointment, 'location').longest}
            stored={appointment.location ?? ''}
            onKeep={(location, putBack) => texts.press('location', () => update({ location }, putBack))}
            answer={texts.answerFor('location')}
          />
          <Part heading="Interpreter">
            <Chips
              label="Interpreter"
              chips={wordOptions(INTERPRETER_STATES)}
              chosen={interpreterState}
              onPress={(state) => {
                const chosen = press(`interpreter ${state}`, () =>
                  update({
                    interpreterState: state,
                    ...(state !== 'none' &&
                      !appointment.interpreterLanguage &&
                      suggested && { interpreterLanguage: suggested }),
                  }),
                );
                void show({ interpreterState: state }, chosen);
              }}
              also={(state) => ({ afterPress: answerFor(`interpreter ${state}`) })}
            >
              <ReasonedButton
                className="btn in-row"
                reason={null}
                busy={busy('suggest')}
                afterPress={answerFor('suggest')}
                onClick={suggest}
              >
                Suggest from the family’s preferred language
              </ReasonedButton>
            </Chips>
          </Part>
          {interpreterState !== 'none' && (
            <KeptText
              id="language"
              label="Language"
              longest={limitsOf(IPC.conferenceUpdateAppointment, 'interpreterLanguage').longest}
              stored={appointment.interpreterLanguage ?? ''}
              onKeep={(interpreterLanguage, putBack) =>
                texts.press('language', () => update({ interpreterLanguage }, putBack))
              }
              answer={texts.answerFor('language')}
            />
          )}
          <Part heading="Close it out" data-kept={isFiled || undefined}>
            <CloseOut
              appointment={appointment}
              note={note}
              onNote={onNote}
              actions={actions}
              ask={ask}
              sayDone={sayDone}
            />
          </Part>
          <ReasonLineToolbar>
            <DocumentExit
              what="the slip"
              templateId="conference-slip"
              params={{ appointmentId }}
              reason={
                startsAt
                  ? null
                  : 'The slip tells a family when to come, and this appointment has no time yet. Book it into a slot on the grid first.'
              }
              waitsForPress
              busy={busy()}
              onDelivered={tell}
            />
            <ReasonedButton
              reason={
                startsAt
                  ? null
                  : 'This appointment is not booked into a slot yet, so there is no time to take back.'
              }
              waitsForPress
              busy={busy()}
              afterPress={answerFor('unbook')}
              onClick={unbook}
            >
              Unbook
            </ReasonedButton>
            <button
              type="button"
              className="btn"
              aria-expanded={removing}
              onClick={() => setRemoving(!removing)}
            >
              Remove…
            </button>
            <button type="button" className="btn" onClick={onClose}>
              Close
            </button>
          </ReasonLineToolbar>
          {removing && (
            <EntryForm
              inCard
              refusal={
                reason.trim()
                  ? null
                  : {
                      sentence:
                        'Say why it is being removed. The reason is kept, so a family who already has a slip can still be told what happened.',
                      focus: 'removal-reason',
                    }
              }
              confirm="Remove this appointment"
              busy={busy('remove')}
              afterPress={answerFor('remove')}
              onSubmit={remove}
              opened={{
                startAt: 'removal-reason',
                leave: 'Change my mind',
                onLeave: () => {
                  setRemoving(false);
                  onReason('');
                },
                label: 'Remove this appointment',
                begun: reason !== '',
              }}
            >
              <TextField
                id="removal-reason"
                label="Why is this being removed?"
                longest={limitsOf(IPC.conferenceVoidAppointment, 'reason').longest}
                value={reason}
                onChange={onReason}
              />
            </EntryForm>
          )}
        </>
      )}
    </section>
  );
}

const Part = ({ heading, children, ...attributes }: ComponentProps<'div'> & { heading: string }) => (
  <div className="part" {...attributes}>
    <h4>{heading}</h4>
    {children}
  </div>
);
