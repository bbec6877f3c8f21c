import type { Appointment, BookedSlot, UnscheduledStudent } from '#shared/conferences/replies';
import type { Moving } from '../common/moving';

interface NotBookedProps {
  students: UnscheduledStudent[] | undefined;
  /** Taken out of their slots. */
  appointments: Appointment[];
  moving: Moving<BookedSlot>;
  /** Something she has written about it is on file nowhere. */
  isHalfTyped: (appointment: Appointment) => boolean;
  /** There is a free time still to come. */
  hasTimes: boolean;
  onOpen: (appointmentId: string) => void;
}

/** Whoever still needs a time: pressed and then put into a slot, or dragged there. */
export function NotBooked(props: NotBookedProps) {
  const { students, appointments, moving, isHalfTyped, hasTimes, onOpen } = props;
  const chips = [
    ...appointments.map((appointment) => ({
      id: appointment.id,
      name: appointment.studentName,
      // Two families of one child come at different times.
      with: appointment.recipients.map(({ name }) => name).join(', '),
      isHalfTyped: isHalfTyped(appointment),
    })),
    ...(students ?? []).map(({ id, name }) => ({ id, name, with: '', isHalfTyped: false })),
  ];
  const held = appointments.find(({ id }) => id === moving.held);
  return (
    <section className="card">
      <h2>Not booked yet</h2>
      {chips.length === 0 ? (
        students && <p>Everyone in this class has an appointment.</p>
      ) : (
        <div className="chips">
          {chips.map((chip) => (
            <button
              type="button"
              className="chip"
              key={chip.id}
              data-half-typed={chip.isHalfTyped || undefined}
              {...moving.thing(chip.id)}
            >
              {chip.name}
              {chip.with && <small> {chip.with}</small>}
            </button>
          ))}
        </div>
      )}
      <p className="hint" role="status">
        {moving.held !== null &&
          (hasTimes
            ? 'Now choose a free slot below.'
            : 'No free time is still to come. Add an evening on the Times tab.')}
        {held && (
          <>
            {' '}
            <button type="button" className="link" onClick={() => onOpen(held.id)}>
              Open it
            </button>
          </>
        )}
      </p>
    </section>
  );
}
