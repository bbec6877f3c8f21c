import { useRef, useState } from 'react';
import { IPC } from '#shared/ipc/channels';
import type { Payload, Reply } from '#shared/ipc/contract';
import type { CalendarKind } from '#shared/schedule/kinds';
import type { CalendarMark } from '#shared/schedule/replies';
import { ReasonedButton } from '../common/buttons';
import { invokeMain } from '../common/client';
import { omitEmpty, useDraft } from '../common/draft';
import { EntryForm } from '../common/entry-form';
import { CHOOSE, ChoiceField, DateField, TextField } from '../common/fields';
import { limitsOf } from '../common/limits';
import { type Loaded, useLoad } from '../common/load';
import { stillNeeds } from '../common/missing-fields';
import { Notice, StatusLine } from '../common/notice';
import { usePress } from '../common/press';
import { RecordRow } from '../common/record-row';
import { CalendarPreviewForm } from './calendar-preview';

const CALENDAR_DAY_KINDS: { value: CalendarKind; label: string; hint: string }[] = [
  { value: 'holiday', label: 'Closed', hint: 'Nobody in — a holiday or a break.' },
  { value: 'no-school', label: 'In-service', hint: 'Staff only. No students.' },
  { value: 'half-day', label: 'Half day', hint: 'Early release. Still a school day.' },
];

const ofKind = (kind: CalendarKind | '') => CALENDAR_DAY_KINDS.find(({ value }) => value === kind);

interface SchoolCalendarProps {
  yearId: string;
  marked: Loaded<Reply<'calendar:days'>>;
  onChanged: () => Promise<void>;
}

/** Marks and lists the days on which the school is closed, open to staff only, or ends early. */
export function SchoolCalendar({ yearId, marked, onChanged }: SchoolCalendarProps) {
  const actions = usePress(onChanged);
  const { press, answerFor, busy } = actions;
  // The setup checklist leads to the first of these fields, by its id "cal-from".
  const { draft, field, change } = useDraft('cal', {
    from: '',
    to: '',
    kind: '' as CalendarKind | '',
    label: '',
  });
  const { from, to, kind } = draft;
  // The days in the preview. Exactly these are marked, whatever the fields contain by then.
  const [asked, setAsked] = useState<Payload<'calendar:preview'> | null>(null);
  const preview = useLoad(IPC.calendarPreview, asked);

  const choose = (changes: Partial<typeof draft>) => {
    change(changes);
    setAsked(null);
  };
  // The range at the moment when "From" got the focus. While the teacher types a date, "From" passes through other months,
  // which must not change "To".
  const before = useRef({ from, to });
  const done = useRef<{ from: string; to: string }>(null);
  /**
   * Returns the value of "To" after "From" has changed. This is the same day as "From" if the range was a single day, has
   * just been marked, or would end before it begins. Otherwise, "To" stays.
   */
  const lastDayFrom = (first: string) => {
    const { from, to } = before.current;
    const isDone = from === done.current?.from && to === done.current.to;
    return isDone || to === from || to < first ? first : to;
  };
  const mark = (range: Payload<'calendar:preview'>) =>
    press('mark', async () => {
      done.current = range;
      const { marked: days } = await invokeMain(IPC.calendarMark, {
        ...range,
        ...omitEmpty({ label: draft.label }),
        confirmed: true,
      });
      // By now, the teacher may have asked for a preview of other days. That one stays.
      setAsked((now) => (now === range ? null : now));
      change((now) => (now.label === draft.label ? { label: '' } : {}));
      return `${days} ${days === 1 ? 'day' : 'days'} marked.`;
    });

  return (
    <section className="card school-calendar">
      <h2>School calendar</h2>
      <p className="hint">
        Days the school is closed, in service, or running early release. The cycle counts school days, so
        marking these keeps the rotation on the day it should be.
      </p>
      {marked.error && <Notice kind="error">{marked.error}</Notice>}
      <StatusLine sentence={actions.outcome} />
      <EntryForm
        inCard
        refusal={stillNeeds('This', [
          { missing: !from, words: 'a first day', field: field('from').id },
          { missing: !to, words: 'a last day', field: field('to').id },
          { missing: !kind, words: 'what kind of day it is', field: field('kind').id },
        ])}
        waitsForPress
        quiet
        confirm="Check these days"
        busy={false}
        afterPress={preview.error}
        onSubmit={() => kind && setAsked({ yearId, from, to, kind })}
      >
        <div className="field-row">
          <DateField
            label="From"
            {...field('from')}
            onFocus={() => {
              before.current = { from, to };
            }}
            onChange={(first) => choose({ from: first, to: lastDayFrom(first) })}
          />
          <DateField
            label="To"
            hint="A range is marked in one go."
            notBefore={field('from').id}
            {...field('to')}
            onChange={(last) => choose({ to: last })}
          />
          <ChoiceField
            label="Kind"
            choose={CHOOSE}
            options={CALENDAR_DAY_KINDS}
            hint={ofKind(kind)?.hint ?? 'What kind of day it is decides whether it counts as a school day.'}
            {...field('kind')}
            onChange={(chosen) => choose({ kind: chosen })}
          />
          <TextField
            label="Label (optional)"
            hint="Example: Winter break"
            {...field('label')}
            {...limitsOf(IPC.calendarMark, 'label')}
          />
        </div>
      </EntryForm>
      {asked && preview.data && (
        <CalendarPreviewForm
          preview={preview.data}
          kind={ofKind(asked.kind)?.label.toLowerCase() ?? ''}
          busy={busy('mark')}
          afterPress={answerFor('mark')}
          onMark={() => void mark(asked)}
          onLeave={() => setAsked(null)}
        />
      )}
      <h3>Marked days</h3>
      {marked.data?.days.length === 0 ? (
        <p className="hint">
          The year has no marked days yet. Weekdays count as school days until you say otherwise.
        </p>
      ) : (
        <ul className="rows marked-days">
          {marked.data?.days.map((day) => (
            <MarkedDay key={day.date} {...{ yearId, day, actions }} />
          ))}
        </ul>
      )}
    </section>
  );
}

interface MarkedDayProps {
  yearId: string;
  day: CalendarMark;
  actions: ReturnType<typeof usePress>;
}

function MarkedDay({
  yearId,
  day: { date, kind, label },
  actions: { press, answerFor, busy },
}: MarkedDayProps) {
  const where = `unmark ${date}`;
  const unmark = () =>
    press(where, async () => {
      await invokeMain(IPC.calendarClear, { yearId, from: date, to: date });
      return `${date} is an ordinary school day again.`;
    });
  return (
    <RecordRow
      about={
        <>
          <b>{date}</b> · {ofKind(kind)?.label ?? kind}
          {label && <span className="hint"> — {label}</span>}
        </>
      }
    >
      <ReasonedButton
        className="btn in-row"
        aria-label={`Unmark ${date}`}
        reason={null}
        busy={busy(where)}
        afterPress={answerFor(where)}
        onClick={() => void unmark()}
      >
        Unmark
      </ReasonedButton>
    </RecordRow>
  );
}
