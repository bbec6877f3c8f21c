import { type ReactNode, useCallback, useEffect, useRef, useState } from 'react';
import { Consequence } from './consequence';
import type { Option } from './drop-down';
import type { Asked } from './field-check';
import { ChoiceField, DateField, LongTextField, TextField } from './fields';
import { useAnswer } from './load';
import { stillNeeds } from './missing-fields';
import { Panel } from './panel';

export interface AskField<Id extends string = string> extends Pick<Asked, 'longest' | 'after' | 'notBefore'> {
  /** The element id of the control, and its key in the values that `run` gets. */
  id: Id;
  label: string;
  /** If absent, one line of text. */
  kind?: 'long' | 'choice' | 'date';
  /** What the field starts with. */
  existing?: string;
  optional?: boolean;
  /** Returns what is wrong with the typed value, or null. */
  wrong?: (value: string) => string | null;
  /** The name of the field in "This still needs …". If absent, the label in lower case. */
  missing?: string;
  /** For a drop-down list: the text of its empty first option. */
  choose?: string;
  options?: readonly Option[];
  example?: string;
}

export interface AskRequest<Id extends string = string> {
  /** The panel's accessible name. */
  aria: string;
  title: string;
  keeps?: string;
  /**
   * What the action changes, as sentences. Pass a function if that depends on the teacher's answers. It is called again
   * whenever one of them changes.
   */
  changes?: readonly string[] | ((values: Record<NoInfer<Id>, string>) => readonly string[]);
  /**
   * Resolves to `keeps` and `changes`, if main has to look them up first. The teacher can type meanwhile, but she can
   * confirm only once they are shown. If this rejects, the panel closes, and the caller has to show the error.
   */
  lookUp?: Promise<{ keeps: string; changes: readonly string[] }>;
  fields: readonly AskField<Id>[];
  /** Shown instead of "This still needs …" while a required field is empty. */
  missing?: string;
  confirm: string;
  cancel?: string;
  /** Runs when the teacher confirms. If this rejects, the panel stays open and shows the error message. */
  run: (values: Record<Id, string>) => Promise<unknown>;
  /** Called when the teacher cancels. */
  onLeave?: () => void;
  /**
   * Opens the panel without moving the focus. For a question that appears late: the teacher may be typing elsewhere by then,
   * and that text must not end up in the panel.
   */
  leavesFocus?: boolean;
}

export type Ask = <Id extends string>(request: AskRequest<Id>) => void;

/**
 * Asks the teacher to confirm an action: the panel says what stays and what changes, and asks for what the action needs to
 * know. `ask` opens the panel. `panel` can be rendered anywhere on the screen, since it covers the whole window. `reload`
 * runs after every action that succeeded.
 */
export function useAskPanel(reload?: () => Promise<unknown>): { ask: Ask; panel: ReactNode } {
  // The questions in their order. Only the first one is shown: the teacher may be typing her answer when another one comes.
  const [asked, setAsked] = useState<readonly { request: AskRequest; turn: number }[]>([]);
  const turns = useRef(0);

  const ask = useCallback(<Id extends string>(request: AskRequest<Id>) => {
    turns.current += 1;
    const next = { request: request as unknown as AskRequest, turn: turns.current };
    // A question without fields leaves the focus on the button that was pressed. One more Enter there asks the same question
    // again. So the new question replaces the earlier one, and the teacher does not have to answer twice.
    const isSame = ({ title, fields }: AskRequest) => fields.length === 0 && title === request.title;
    setAsked((others) => [...others.filter((other) => !isSame(other.request)), next]);
  }, []);

  const [open] = asked;
  const panel = open && (
    <AskPanel
      key={open.turn}
      request={open.request}
      reload={reload}
      onClose={() => setAsked((all) => all.filter(({ turn }) => turn !== open.turn))}
    />
  );
  return { ask, panel };
}

const startOf = (field: AskField) => field.existing ?? '';

interface AskPanelProps {
  request: AskRequest;
  reload: (() => Promise<unknown>) | undefined;
  onClose: () => void;
}

function AskPanel({ request, reload, onClose }: AskPanelProps) {
  const { lookUp, fields } = request;
  const found = useAnswer(lookUp ? 'found' : null, async () => lookUp);
  const { keeps, changes } = found.data ?? request;
  const isWithdrawn = found.error !== null;
  useEffect(() => {
    if (isWithdrawn) onClose();
  }, [isWithdrawn, onClose]);
  const [values, setValues] = useState<Record<string, string>>(() =>
    Object.fromEntries(fields.map((field) => [field.id, startOf(field)])),
  );
  const needs = stillNeeds(
    'This',
    fields.map(({ id, label, missing, optional }) => ({
      missing: !optional && (values[id] ?? '').trim() === '',
      words: missing ?? label.toLowerCase(),
      field: id,
    })),
  );
  const unread = found.loading ? { sentence: 'What this changes is still being looked up.' } : null;
  const refusal = needs ? { ...needs, sentence: request.missing ?? needs.sentence } : unread;

  return (
    <Panel
      label={request.aria}
      heading={request.title}
      startAt={request.leavesFocus ? undefined : fields[0]?.id}
      refusal={refusal}
      confirm={request.confirm}
      onConfirm={async () => {
        await request.run(values);
        await reload?.();
        onClose();
      }}
      cancel={request.cancel ?? 'Change my mind'}
      onCancel={() => {
        request.onLeave?.();
        onClose();
      }}
      changed={fields.some((field) => values[field.id] !== startOf(field))}
    >
      {found.loading && <span className="looking-up" hidden />}
      <Consequence keeps={keeps} changes={typeof changes === 'function' ? changes(values) : changes} />
      {fields.map((field) => (
        <AskControl
          key={field.id}
          field={field}
          value={values[field.id] ?? ''}
          onChange={(value) => setValues((all) => ({ ...all, [field.id]: value }))}
        />
      ))}
    </Panel>
  );
}

interface AskControlProps {
  field: AskField;
  value: string;
  onChange: (value: string) => void;
}

function AskControl({ field, value, onChange }: AskControlProps) {
  const common = {
    id: field.id,
    label: field.label,
    value,
    onChange,
    ...{ longest: field.longest, after: field.after, notBefore: field.notBefore },
    fault: field.wrong?.(value) ?? null,
    ...(field.example ? { hint: `Example: ${field.example}` } : {}),
  };
  if (field.kind === 'long') return <LongTextField {...common} />;
  if (field.kind === 'choice')
    return <ChoiceField {...common} choose={field.choose ?? 'Choose one…'} options={field.options ?? []} />;
  if (field.kind === 'date') return <DateField {...common} />;
  return <TextField {...common} />;
}
