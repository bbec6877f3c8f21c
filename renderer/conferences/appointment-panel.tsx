/*
 * Renders the editing panel for one conference appointment and sends its changes to the main
 * process over IPC. Chip choices, text edits and unbooking pass through `change`, whose
 * `confirmed` fields are merged into the request; creating a second appointment and removing this
 * one skip it. Choices made with chips are displayed from an optimistic copy laid over the stored
 * appointment. Buttons and chips share one `Press`, which is also handed to the close-out part,
 * while the text fields have a second one. The half-typed note and removal reason belong to the
 * parent, so they do not depend on this panel staying mounted.
 */
import { type ComponentProps, useEffect, useRef, useState } from 'react';
import { INTERPRETER_STATES, MODALITIES, MODALITY_LABEL } from '#shared/conferences/kinds';
import type { Appointment } from '#shared/conferences/replies';
import { IPC } from '#shared/ipc/channels';
import { todayIso } from '#shared/time';
import type { Ask } from '../common/ask-panel';
import { AutosaveField } from '../common/autosave';
import { ReasonedButton, ReasonLineToolbar } from '../common/buttons';
import { Chips } from '../common/chips';
import { invokeMain } from '../common/client';
import { DocumentExit } from '../common/document-exit';
import { EntryForm } from '../common/entry-form';
import { TextField, wordOptions } from '../common/fields';
import { limitsOf } from '../common/limits';
import { useAnswer } from '../common/load';
import { Notice } from '../common/notice';
import { useOptimisticChoice } from '../common/optimistic-choice';
import { errorMessage, type Press, usePress } from '../common/press';
import { NameAndBan } from '../family';
import { CloseOut } from './close-out';
import type { Change } from './slip-question';
import { type InRound, momentText } from './view';

interface AppointmentPanelProps extends Pick<InRound, 'tell' | 'sayDone' | 'reload'> {
  /**
   * The stored state. Optimistic choices are laid over it for display, and the recipients, the
   * slot and the interpreter language are read from it directly.
   */
  appointment: Appointment;
  /** Whether the child is on the not-booked list. */
  isWaiting: boolean;
  /** What happened, as the teacher has typed it so far. */
  note: string;
  /**
   * Marks the close-out part with `data-kept` when true. When false the attribute is left out
   * altogether rather than set to "false".
   */
  isFiled: boolean;
  onNote: (note: string) => void;
  /** Why the appointment is being removed, as typed so far. */
  reason: string;
  onReason: (reason: string) => void;
  /**
   * Takes an operation and supplies its `confirmed` argument. Each caller spreads that argument
   * last into its request, so a confirmed field wins over one of the same name.
   */
  change: Change;
  ask: Ask;
  /**
   * Called by the Close button, and after a successful removal if this panel is still mounted.
   */
  onClose: () => void;
}

/**
 * The part of the appointment that chips can change. `justChosen` may hold some of these fields
 * while the stored appointment still has the old values.
 */
interface Arrangement extends Pick<Appointment, 'modality' | 'interpreterState'> {
  /** The ids of the adults. */
  coming: string[];
}

/** Shows and changes who comes to one conference, how and where. */
export function AppointmentPanel(props: AppointmentPanelProps) {
  const { appointment, isWaiting, note, isFiled, onNote, reason, onReason } = props;
  const { change, ask, tell, sayDone, reload, onClose } = props;
  // `startsAt` is empty until the conference has a slot. That disables the slip and Unbook, and
  // makes the ban check on each adult use today instead of the conference day.
  const { id: appointmentId, studentId, studentName, startsAt, recipients } = appointment;
  // `bans` covers all dates, so nothing has to be loaded again when the conference is moved.
  const family = useAnswer(studentId, async () => {
    // Both requests run at the same time, and if either fails the whole answer fails. The error is
    // then shown in place of the adults, while the rest of the panel can still be used.
    const [{ adults }, { bans }] = await Promise.all([
      invokeMain(IPC.familyAdults, { studentId }),
      invokeMain(IPC.familyPickup, { studentId, date: todayIso() }),
    ]);
    return { adults, bans };
  });
  // React sets this to null when the section unmounts. So it serves both as the scroll target and
  // as the test, after an await, for whether the panel is still on screen.
  const panel = useRef<HTMLElement>(null);
  /**
   * If the teacher opens another conference before a refusal arrives, this panel is gone. Then the screen shows the refusal,
   * with the name of the child.
   */
  const orSaidAbove = <Where extends string>(own: Press<Where>): Press<Where> => ({
    ...own,
    // Wraps the operation rather than the result of `press`, so the refusal is seen here first and
    // still reaches the `Press` that owns the button.
    press: (where, operation) =>
      own.press(where, async () => {
        try {
          return await operation();
        } catch (refusal) {
          if (!panel.current) tell(`Conference about ${studentName}: ${errorMessage(refusal)}`);
          // Thrown again so that `own.press` sees a failure. Swallowing it here would make a
          // refused action look like a successful one.
          throw refusal;
        }
      }),
  });
  // One `Press` for the chips and buttons, told apart by key: an adult's id, a modality,
  // `interpreter` plus a state, or a fixed word such as 'unbook'. A new action needs a key of its
  // own, or its answer would appear beside another control.
  const actions = orSaidAbove(usePress(reload));
  const { press, busy, answerFor } = actions;
  // Each choice is shown at once, before it is saved: the teacher can press several chips in a row, such as both parents and
  // "by phone".
  const { justChosen, show } = useOptimisticChoice<Arrangement>();
  // The order of the spreads matters: stored values first, then `coming` worked out from the
  // recipients, then the fresh choice on top. If A and B are stored and B has just been pressed,
  // `coming` is already [A] although `recipients` still lists both.
  const arrangement: Arrangement = {
    ...appointment,
    coming: recipients.map(({ adultId }) => adultId),
    ...justChosen,
  };
  const { coming, modality, interpreterState } = arrangement;
  // The text fields have their own `usePress`. A text is saved because the teacher presses another button, and saving it
  // must not disable that button.
  const texts = orSaidAbove(usePress<'location' | 'language'>(reload));
  // The language last suggested, or null if none was asked for or recorded. It is not saved by
  // itself, but goes along when an interpreter state is pressed.
  const [suggested, setSuggested] = useState<string | null>(null);
  // Starts open if a reason was already typed, so returning to a half-written removal shows it
  // again. The initial value is read once per mount; clearing the text later does not fold the
  // form.
  const [removing, setRemoving] = useState(reason !== '');
  // Shows the whole panel at once, when the family is loaded. If the adults appeared later, they would push the buttons
  // down, and another one would be under the mouse.
  const isHere = family.data !== undefined || family.error !== null;
  // Depends on the boolean and not on the data, so loading the family again does not scroll a
  // second time. With 'nearest', nothing moves if the panel is already fully in view.
  useEffect(() => {
    if (isHere) panel.current?.scrollIntoView({ block: 'nearest' });
  }, [isHere]);

  // Sends only the fields in `changes`, together with the id. The two text fields pass their
  // `putBack` as the second argument; the chips pass none.
  const update = (changes: object, changedHerMind?: () => void) =>
    change(
      (confirmed) => invokeMain(IPC.conferenceUpdateAppointment, { appointmentId, ...changes, ...confirmed }),
      changedHerMind,
    );

  const comesOrNot = (adultId: string) => {
    // Works as a toggle: if filtering made the list shorter, the adult was on it and is dropped,
    // otherwise the adult is added. With [a, b], pressing b gives [a], and pressing c gives [a, b,
    // c]. The whole list is sent each time, so it has to start from `coming`, which includes
    // choices not yet stored; starting from `recipients` would lose the first of two quick
    // presses.
    const others = coming.filter((id) => id !== adultId);
    const adultIds = others.length < coming.length ? others : [...coming, adultId];
    const chosen = press(adultId, () =>
      change((confirmed) =>
        invokeMain(IPC.conferenceSetRecipients, { appointmentId, adultIds, ...confirmed }),
      ),
    );
    // `show` gets the new list together with the promise of the save it belongs to.
    void show({ coming: adultIds }, chosen);
  };
  // An adult who was removed from the family since is still listed, and can be removed from the conference.
  const { adults = [], bans = [] } = family.data ?? {};
  // Until the family is loaded `adults` is empty and each recipient would count as removed, which
  // is why `people` stays empty without data. With adults m and f and recipients f and g, the
  // chips are m, f and g.
  const removed = recipients.filter(({ adultId }) => !adults.some(({ id }) => id === adultId));
  const people = family.data
    ? [...adults, ...removed.map(({ adultId, name }) => ({ id: adultId, name }))]
    : [];

  /** Adds a conference for parents who come separately: each has its own slip. */
  const bookAnother = () =>
    press('another', async () => {
      // Sends only the round and the child, so neither the adults nor the time of this appointment
      // is passed on. The button is disabled while the child is already waiting for a slot.
      await invokeMain(IPC.conferenceCreateAppointment, { roundId: appointment.roundId, studentId });
      sayDone(`${studentName} is on the not-booked list again. Choose a time for the other conference.`);
    });

  const suggest = () =>
    press('suggest', async () => {
      // Only reads a suggestion; the appointment is unchanged until the teacher presses an
      // interpreter state.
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
        // A null date together with a null start takes the appointment out of its slot. The
        // message sits inside the operation, after the await, so it appears only once the request
        // has succeeded.
        await invokeMain(IPC.conferenceSchedule, { appointmentId, date: null, start: null, ...confirmed });
        sayDone('Back on the not-booked list.');
      }),
    );
  const remove = () =>
    press('remove', async () => {
      // If this is refused, neither the message nor `onClose` is reached, so the form stays open
      // with the typed reason. The form itself turns down a reason made only of spaces.
      await invokeMain(IPC.conferenceVoidAppointment, { appointmentId, reason });
      sayDone('Appointment removed. The slot is free again.');
      // The teacher may have opened another conference meanwhile, which has to stay open.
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
          <AutosaveField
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
                // The suggested language is added only if an interpreter is wanted, none is stored
                // yet and a suggestion exists; otherwise the spread adds nothing. With nothing
                // stored and "Polish" suggested, both fields are saved in one request. A language
                // already stored is not overwritten.
                const chosen = press(`interpreter ${state}`, () =>
                  update({
                    interpreterState: state,
                    ...(state !== 'none' &&
                      !appointment.interpreterLanguage &&
                      suggested && { interpreterLanguage: suggested }),
                  }),
                );
                // Showing the state at once also makes the Language field appear or vanish without
                // waiting for the save.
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
            <AutosaveField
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
                  // The reason has to be emptied as well, because a leftover one would open the
                  // form again on the next mount. The "Remove…" button only folds the form and
                  // keeps the text.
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

/**
 * Other attributes go onto the div, which is how `data-kept` reaches the page. `heading` is taken
 * out first so that it does not become an attribute.
 */
const Part = ({ heading, children, ...attributes }: ComponentProps<'div'> & { heading: string }) => (
  <div className="part" {...attributes}>
    <h4>{heading}</h4>
    {children}
  </div>
);
