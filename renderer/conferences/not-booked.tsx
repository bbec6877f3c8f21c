import type { Appointment, BookedSlot, UnscheduledStudent } from '#shared/conferences/replies';
import type { Moving } from '../common/moving';

interface NotBookedProps {
  students: UnscheduledStudent[] | undefined;
  /** Appointments without a time. */
  appointments: Appointment[];
  moving: Moving<BookedSlot>;
  /** Whether the teacher has typed something about the appointment that is not saved. */
  isHalfTyped: (appointment: Appointment) => boolean;
  /** Whether a free slot is still to come. */
  hasTimes: boolean;
  onOpen: (appointmentId: string) => void;
}

/** Lists the families who still need a time. The teacher drags a name to a slot, or presses the name and then the slot. */
export function NotBooked(props: NotBookedProps) {
  const { students, appointments, moving, isHalfTyped, hasTimes, onOpen } = props;
  const chips = [
    ...appointments.map((appointment) => ({
      id: appointment.id,
      name: appointment.studentName,
      // Tells two conferences about the same child apart, such as those of parents who come separately.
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
