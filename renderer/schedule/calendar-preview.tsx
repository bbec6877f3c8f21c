import type { CalendarPreview } from '#shared/schedule/replies';
import { EntryForm } from '../common/entry-form';
import { Notice } from '../common/notice';

interface CalendarPreviewFormProps {
  preview: CalendarPreview;
  /** The kind of day in lower case, as part of a sentence. */
  kind: string;
  busy: boolean;
  afterPress: string | null;
  onMark: () => void;
  onLeave: () => void;
}

const count = (number: number, one: string) => `${number} ${one}${number === 1 ? '' : 's'}`;

/** Shows what marking the days would change, with the button that marks them. No other question follows. */
export function CalendarPreviewForm({
  preview,
  kind,
  onMark,
  onLeave,
  ...sending
}: CalendarPreviewFormProps) {
  const { changing, records, shift } = preview;
  return (
    <EntryForm
      inCard
      title="What this will do"
      refusal={
        changing.length === 0
          ? {
              sentence:
                'Nothing in this range would change — these days are already marked the way you have chosen.',
            }
          : null
      }
      waitsForPress
      confirm="Mark these days"
      {...sending}
      onSubmit={onMark}
      opened={{
        startAt: 'calendar-preview',
        leave: 'Leave them as they are',
        onLeave,
        label: 'What this will do',
      }}
    >
      <p id="calendar-preview" tabIndex={-1} data-half-typed>
        {changing.length === 0 ? (
          'Those days are already marked that way. Nothing would change.'
        ) : (
          <>
            <b>{count(changing.length, 'day')}</b> would be marked <b>{kind}</b>.
          </>
        )}
      </p>
      {records.length > 0 && (
        <Notice kind="warn">
          <b>These days already have records on them.</b>
          <ul>
            {records.map((found) => (
              <li key={found.kind}>
                {found.count} {found.kind}
              </li>
            ))}
          </ul>
          Every one of them stays exactly where it is. Marking the day changes what the calendar says about
          it, not what happened on it. But no letter or report counts attendance on a day without school.
        </Notice>
      )}
      {shift.count > 0 && (
        <Notice kind="warn">
          <b>{count(shift.count, 'later day')}</b> will move to a different cycle day
          {shift.firstDate && `, starting ${shift.firstDate}`}. That is the rotation counting school days
          correctly — but it means the timetable after that date will not look the way it did a moment ago.
        </Notice>
      )}
    </EntryForm>
  );
}
