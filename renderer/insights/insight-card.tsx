import { useId, useState } from 'react';
import type { TodoInsightState } from '#shared/admin/replies';
import type { InsightCard } from '#shared/insights/cards';
import { matterOf } from '#shared/insights/digest';
import { IPC } from '#shared/ipc/channels';
import { ReasonedButton } from '../common/buttons';
import { EntryForm } from '../common/entry-form';
import { CheckField, LongTextField, TextField } from '../common/fields';
import { limitsOf } from '../common/limits';
import { NoteDateHint, noteDate } from '../common/note-date';
import { usePress } from '../common/press';
import { RecordRow } from '../common/record-row';
import { Arithmetic } from './arithmetic';
import type { TodoStates } from './todo-states';
import { SEVERITY_LABELS, SEVERITY_PILLS } from './words';

/** If an action fails, its promise rejects with the sentence to show beside the pressed button. */
export interface InsightCardActions {
  onOpenProfile: (studentId: string) => void;
  onLogNote: (
    studentId: string,
    note: { note: string; begunOn: string; isPrivate: boolean },
  ) => Promise<void>;
  onDismiss: (key: string, reason: string) => Promise<void>;
  onSnooze: (key: string) => Promise<void>;
  onCreateTodo: (key: string, title: string) => Promise<void>;
}

/** What the cards need besides their own data. A card holds ids, and no names. */
export interface Known {
  students: ReadonlyMap<string, string>;
  subjects: ReadonlyMap<string, string>;
  todos: TodoStates | undefined;
  actions: InsightCardActions;
  forms: ReturnType<typeof useCardForms>;
}

const NOTHING_OPEN = {
  open: null as 'note' | 'dismiss' | null,
  note: '',
  begunOn: '',
  isPrivate: false,
  reason: '',
};

/**
 * Holds the forms that are open under the cards of a tab, and what is typed in them. The keys come from `matterOf`. The
 * state is kept outside the lists, since new evidence can move a card from one list to another.
 */
export const useCardForms = () => useState<Readonly<Record<string, typeof NOTHING_OPEN>>>({});

/** Whether anything is typed under a card, also under one that is not shown now, such as a card of another class. */
export const isHalfTyped = ([forms]: Known['forms']) =>
  Object.values(forms).some(({ open, note, reason }) => open && (note + reason).trim());

export function InsightCards({ cards, known }: { cards: readonly InsightCard[]; known: Known }) {
  return (
    <ul className="rows insights">
      {cards.map((card) => (
        <InsightCardView
          // Not `card.key`: new evidence changes it, and React would replace the field in which a note is being typed.
          key={matterOf(card)}
          card={card}
          studentName={known.students.get(card.studentId) ?? 'This student'}
          subjectName={known.subjects.get(card.subjectId ?? '')}
          todoState={known.todos?.get(card.key)}
          actions={known.actions}
          forms={known.forms}
        />
      ))}
    </ul>
  );
}

interface InsightCardViewProps extends Pick<Known, 'actions' | 'forms'> {
  card: InsightCard;
  studentName: string;
  subjectName: string | undefined;
  todoState: TodoInsightState | undefined;
}

function InsightCardView(props: InsightCardViewProps) {
  const { card, studentName, subjectName, todoState, actions } = props;
  const { key, studentId, severity, rules, from, to } = card;
  const [forms, setForms] = props.forms;
  const matter = matterOf(card);
  const { open, ...draft } = forms[matter] ?? NOTHING_OPEN;
  const change = (changes: Partial<typeof NOTHING_OPEN>) =>
    setForms((all) => ({ ...all, [matter]: { ...(all[matter] ?? NOTHING_OPEN), ...changes } }));
  const form = useId();
  const field = (name: 'note' | 'reason') => ({
    id: `${form}-${name}`,
    value: draft[name],
    onChange: (typed: string) => change({ [name]: typed }),
  });
  const { press, busy, answerFor } = usePress<'snooze' | 'todo' | 'note' | 'dismiss'>();
  const headline = rules[0]?.headline ?? '';
  const title = `${studentName} — ${headline}`;
  const completed = todoState?.completed ?? [];

  const close = () => change(NOTHING_OPEN);
  const saveNote = () =>
    press('note', async () => {
      await actions.onLogNote(studentId, draft);
      close();
    });
  const dismiss = () =>
    press('dismiss', async () => {
      await actions.onDismiss(key, draft.reason.trim());
      close();
    });
  /** A button that opens a form under the card. Pressed again, it closes the form and keeps what was typed. */
  const opens = (which: 'note' | 'dismiss', label: string) => (
    <button
      type="button"
      className="btn in-row"
      aria-label={`${label} ${title}`}
      aria-expanded={open === which}
      disabled={which === 'dismiss' && busy('note')}
      onClick={() => change({ open: open === which ? null : which })}
    >
      {label}
    </button>
  );
  const acts = (where: 'snooze' | 'todo', label: string, run: () => Promise<void>) => (
    <ReasonedButton
      className="btn in-row"
      aria-label={`${label}: ${title}`}
      reason={null}
      busy={busy()}
      afterPress={answerFor(where)}
      onClick={() => press(where, run)}
    >
      {label}
    </ReasonedButton>
  );

  return (
    <RecordRow
      about={
        <>
          <p>
            <b>
              <bdi>{studentName}</bdi> — {headline}
            </b>{' '}
            <span className={SEVERITY_PILLS[severity]}>{SEVERITY_LABELS[severity]}</span>
          </p>
          {subjectName && <p className="hint">{subjectName}</p>}
          {rules.map((rule, place) => (
            <p key={`${rule.rule} ${rule.math}`}>
              {place > 0 && <b>{rule.headline}. </b>}
              <Arithmetic>{rule.math}</Arithmetic>
            </p>
          ))}
          <p className="hint">
            Since {from}
            {to !== from && ` · through ${to}`}
          </p>
        </>
      }
      below={
        <>
          {open === 'note' && (
            <EntryForm
              inCard
              refusal={
                draft.note.trim()
                  ? null
                  : { sentence: 'Write the note first and this will file it.', focus: field('note').id }
              }
              waitsForPress
              confirm="Save note"
              // Not `busy()`, which is also true while another button of the card is working: a busy form takes no typing.
              busy={busy('note')}
              afterPress={answerFor('note')}
              onSubmit={saveNote}
              opened={{
                startAt: field('note').id,
                leave: 'Cancel',
                onLeave: close,
                begun: draft.note !== '',
              }}
            >
              <LongTextField
                label={`Note about ${studentName}`}
                rows={2}
                {...field('note')}
                {...limitsOf(IPC.noteAdd, 'body')}
                onChange={(note) => change({ note, begunOn: noteDate(note, draft.begunOn) })}
              />
              <NoteDateHint begunOn={draft.begunOn} />
              <CheckField
                label="Private — never printed, never exported"
                checked={draft.isPrivate}
                onChange={(isPrivate) => change({ isPrivate })}
              />
            </EntryForm>
          )}
          {open === 'dismiss' && (
            <EntryForm
              inCard
              confirm="Dismiss this"
              busy={busy('dismiss')}
              afterPress={answerFor('dismiss')}
              onSubmit={dismiss}
              opened={{
                startAt: field('reason').id,
                leave: 'Cancel',
                onLeave: close,
                begun: draft.reason !== '',
              }}
            >
              <TextField
                label="Reason (optional)"
                hint="It comes back if something new happens — another absence, another missing assignment."
                {...field('reason')}
                {...limitsOf(IPC.insightsDismiss, 'reason')}
              />
            </EntryForm>
          )}
        </>
      }
    >
      <button
        type="button"
        className="btn in-row"
        aria-label={`Open profile: ${title}`}
        onClick={() => actions.onOpenProfile(studentId)}
      >
        Open profile
      </button>
      {opens('note', 'Log note…')}
      {opens('dismiss', 'Dismiss…')}
      {acts('snooze', 'Snooze 2 weeks', () => actions.onSnooze(key))}
      {todoState?.open ? (
        <span className="tag">on your list — due {todoState.open.dueDate}</span>
      ) : (
        acts('todo', completed.length > 0 ? 'Add to my list again' : 'Add to my list', () =>
          actions.onCreateTodo(key, headline || 'Follow up on an insight'),
        )
      )}
      {completed.length > 0 && <DoneBefore completed={completed} />}
    </RecordRow>
  );
}

/** `completed` has the latest to-do first. */
function DoneBefore({ completed }: Pick<TodoInsightState, 'completed'>) {
  const last = completed[0]?.doneAt?.slice(0, 10) ?? '';
  return (
    <span className="tag" title={completed.map(({ title }) => title).join(', ')}>
      {completed.length === 1 ? `done ${last}` : `done ${completed.length}×, last ${last}`}
    </span>
  );
}
