import type { ReactNode } from 'react';
import type { Slot } from '#shared/conferences/grid';
import { MODALITY_LABEL } from '#shared/conferences/kinds';
import type { Appointment, BookedSlot } from '#shared/conferences/replies';
import { ReasonedButton } from '../common/buttons';
import type { Moving } from '../common/moving';
import { RecordRow } from '../common/record-row';
import { momentText } from './view';

interface BookedRowProps {
  appointment: Appointment;
  /** Its slot; without one it is off the grid. */
  time: Slot | undefined;
  /** The conference of another child stands in its slot. */
  isTaken: boolean;
  moving: Moving<BookedSlot>;
  /** Nothing she has written about it would be lost. */
  isFiled: boolean;
  /** As long as it is true, its screen stays as she leaves it. */
  isHalfTyped: boolean;
  isOpen: boolean;
  onOpen: () => void;
  panel: ReactNode;
}

export function BookedRow(props: BookedRowProps) {
  const { appointment, time, isTaken, moving, isFiled, isHalfTyped, isOpen, onOpen, panel } = props;
  const { id, studentName, startsAt, status } = appointment;
  const clock = startsAt?.slice(11, 16);
  // What has happened keeps its time.
  const move = status === 'held' || status === 'no-show' ? undefined : moving.thing(id);
  const notFiled = !isFiled && <span className="tag warn">not filed yet</span>;
  return (
    <RecordRow
      about={
        // The row is dragged by its words; keys have “Move”.
        <div onPointerDown={move?.onPointerDown}>
          {time ? (
            <>
              <b>
                {time.start}–{time.end}
              </b>{' '}
              · {studentName} {notFiled}
              <p className="hint">{arrangementOf(appointment)}</p>
            </>
          ) : (
            <>
              <bdi>{studentName}</bdi> — {momentText(startsAt)} {notFiled}
              <p className="hint">
                {isTaken
                  ? 'Another conference has this time as well. One of the two has to move.'
                  : 'No longer lines up with the round’s times. Left where it is.'}
              </p>
            </>
          )}
        </div>
      }
      below={panel}
    >
      {move && (
        <button type="button" className="btn in-row" aria-label={`Move ${studentName}, ${clock}`} {...move}>
          Move
        </button>
      )}
      <button
        type="button"
        className="btn in-row"
        aria-label={`Open ${studentName}, ${clock}`}
        aria-expanded={isOpen}
        data-half-typed={isHalfTyped || undefined}
        onClick={onOpen}
      >
        Open
      </button>
    </RecordRow>
  );
}

/** "Rosa Alvarez, Bo Alvarez · in person · interpreter requested (Spanish) · scheduled" */
function arrangementOf(appointment: Appointment): string {
  const { recipients, modality, interpreterNeeded, interpreterState, interpreterLanguage } = appointment;
  const language = interpreterLanguage ? ` (${interpreterLanguage})` : '';
  return [
    recipients.map(({ name }) => name).join(', ') || 'no recipient yet',
    MODALITY_LABEL[modality],
    interpreterNeeded && `interpreter ${interpreterState}${language}`,
    appointment.status,
  ]
    .filter(Boolean)
    .join(' · ');
}

interface FreeRowProps {
  slot: BookedSlot;
  isToCome: boolean;
  /** Who is being booked into it. */
  coming: string | undefined;
  moving: Moving<BookedSlot>;
  answer: string | null;
  /** Of the conference that was here a moment ago. */
  panel: ReactNode;
}

export function FreeRow({ slot, isToCome, coming, moving, answer, panel }: FreeRowProps) {
  return (
    <RecordRow
      place={coming === undefined ? moving.place(slot) : undefined}
      about={
        <>
          <b data-to-come={isToCome || undefined}>
            {slot.start}–{slot.end}
          </b>{' '}
          · {coming ?? 'free'}
        </>
      }
      below={panel}
    >
      <ReasonedButton
        className="btn in-row"
        aria-label={`Book here, ${slot.date} at ${slot.start}`}
        reason={
          moving.held === null
            ? 'Choose a family from the list first, then this books them into the slot.'
            : null
        }
        waitsForPress
        busy={coming !== undefined}
        afterPress={answer}
        onClick={() => moving.putDown(slot)}
      >
        Book here
      </ReasonedButton>
    </RecordRow>
  );
}
