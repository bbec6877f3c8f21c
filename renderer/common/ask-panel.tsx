import { ArrowRight, ShieldCheck } from 'lucide-react';
import { type ReactNode, useCallback, useEffect, useRef, useState } from 'react';
import { ReasonedButton, ReasonLineToolbar } from './buttons';
import { ChoiceField, DateField, LongTextField, type Option, TextField } from './fields';
import { FocusInside } from './focus-inside';
import { LeaveCheck } from './leave-check';
import { usePress } from './press';
import { stillNeeds } from './refusal';

export interface AskField<Id extends string = string> {
  /** The control's element id, and its key in the values. */
  id: Id;
  label: string;
  /** Absent: one line of text. */
  kind?: 'long' | 'choice' | 'date';
  /** What the field starts with. */
  existing?: string;
  optional?: boolean;
  /** The words for the field in "This still needs …". Without them, the label in lower case. */
  missing?: string;
  /** The empty first entry of a choice. */
  choose?: string;
  options?: readonly Option[];
  example?: string;
}

export interface AskRequest<Id extends string = string> {
  /** The panel's accessible name. */
  aria: string;
  title: string;
  keeps?: string;
  changes?: readonly string[];
  fields: readonly AskField<Id>[];
  confirm: string;
  cancel?: string;
  /** Does the work. When it fails, the panel stays open with the failure's sentence. */
  run: (values: Record<Id, string>) => Promise<unknown>;
}

/**
 * The one confirmation panel: what stays, what changes, what the action still needs to know.
 * `ask` opens it; `panel` is drawn anywhere on the screen and covers the whole window.
 */
export function useAskPanel(): {
  ask: <Id extends string>(request: AskRequest<Id>) => void;
  panel: ReactNode;
} {
  const [open, setOpen] = useState<{ request: AskRequest; turn: number } | null>(null);
  const turns = useRef(0);

  const ask = useCallback(<Id extends string>(request: AskRequest<Id>) => {
    turns.current += 1;
    setOpen({ request: request as unknown as AskRequest, turn: turns.current });
  }, []);

  const panel = open && (
    <AskPanel
      key={open.turn}
      request={open.request}
      // The action may have asked the next question itself: that one stays.
      onClose={() => setOpen((now) => (now?.turn === open.turn ? null : now))}
    />
  );
  return { ask, panel };
}

const startOf = (field: AskField) => field.existing ?? '';

function AskPanel({ request, onClose }: { request: AskRequest; onClose: () => void }) {
  const { aria, title, keeps, changes = [], fields, confirm, cancel = 'Change my mind', run } = request;
  const [values, setValues] = useState<Record<string, string>>(() =>
    Object.fromEntries(fields.map((field) => [field.id, startOf(field)])),
  );
  const [leaving, setLeaving] = useState(false);
  const { press, answerFor, busy } = usePress<'confirm'>();
  const goOnAt = useRef(fields[0]?.id);

  useEffect(() => {
    if (!leaving && goOnAt.current) document.getElementById(goOnAt.current)?.focus();
  }, [leaving]);

  const refusal = stillNeeds(
    'This',
    fields.map(({ id, label, missing, optional }) => ({
      missing: !optional && (values[id] ?? '').trim() === '',
      words: missing ?? label.toLowerCase(),
      field: id,
    })),
  );

  const running = busy();
  const confirmNow = async () => {
    if (!running && (await press('confirm', () => run(values)))) onClose();
  };
  const cancelNow = () => {
    if (fields.every((field) => values[field.id] === startOf(field))) {
      onClose();
      return;
    }
    const focused = document.activeElement?.id;
    if (fields.some((field) => field.id === focused)) goOnAt.current = focused;
    setLeaving(true);
  };

  return (
    <div className="scrim">
      <FocusInside
        className="panel"
        role="dialog"
        aria-modal="true"
        aria-label={aria}
        onKeyDown={(event) => {
          if (event.key !== 'Escape' || running || leaving) return;
          event.stopPropagation();
          cancelNow();
        }}
      >
        {leaving ? (
          <LeaveCheck
            title="Leave this without finishing?"
            detail="What you typed here goes with it."
            onKeep={() => setLeaving(false)}
            onLeave={onClose}
          />
        ) : (
          <>
            <h2>{title}</h2>
            {keeps && (
              <p className="keeps">
                <ShieldCheck className="icon" aria-hidden="true" />
                <span>{keeps}</span>
              </p>
            )}
            {changes.length > 0 && (
              <ul className="changes">
                {changes.map((change) => (
                  <li key={change}>
                    <ArrowRight className="icon" aria-hidden="true" />
                    <span>{change}</span>
                  </li>
                ))}
              </ul>
            )}
            {fields.map((field) => (
              <AskControl
                key={field.id}
                field={field}
                value={values[field.id] ?? ''}
                onChange={(value) => setValues((all) => ({ ...all, [field.id]: value }))}
                onEnter={refusal === null ? confirmNow : undefined}
              />
            ))}
            <ReasonLineToolbar>
              <ReasonedButton
                className="btn main"
                reason={refusal?.sentence ?? null}
                focusOnRefusal={refusal?.focus}
                afterPress={answerFor('confirm')}
                busy={running}
                onClick={confirmNow}
              >
                {confirm}
              </ReasonedButton>
              <button type="button" className="btn" disabled={running} onClick={cancelNow}>
                {cancel}
              </button>
            </ReasonLineToolbar>
          </>
        )}
      </FocusInside>
    </div>
  );
}

interface AskControlProps {
  field: AskField;
  value: string;
  onChange: (value: string) => void;
  /** What Enter does in a one-line field, while nothing is missing. */
  onEnter: (() => void) | undefined;
}

function AskControl({ field, value, onChange, onEnter }: AskControlProps) {
  const common = {
    id: field.id,
    label: field.label,
    value,
    onChange,
    ...(field.example ? { hint: `Example: ${field.example}` } : {}),
  };
  if (field.kind === 'long') return <LongTextField {...common} />;
  if (field.kind === 'choice')
    return <ChoiceField {...common} choose={field.choose ?? 'Choose one…'} options={field.options ?? []} />;

  const Line = field.kind === 'date' ? DateField : TextField;
  return (
    <Line
      {...common}
      onKeyDown={(event) => {
        if (event.key !== 'Enter' || event.nativeEvent.isComposing || !onEnter) return;
        event.preventDefault();
        onEnter();
      }}
    />
  );
}
