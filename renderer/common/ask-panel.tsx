import { type ReactNode, useCallback, useEffect, useRef, useState } from 'react';
import type { Option } from './choice-list';
import { Consequence } from './consequence';
import type { Asked } from './field-check';
import { ChoiceField, DateField, LongTextField, TextField } from './fields';
import { useAnswer } from './load';
import { Panel } from './panel';
import { stillNeeds } from './refusal';

export interface AskField<Id extends string = string> extends Pick<Asked, 'longest' | 'after' | 'notBefore'> {
  /** The control's element id, and its key in the values. */
  id: Id;
  label: string;
  /** Absent: one line of text. */
  kind?: 'long' | 'choice' | 'date';
  /** What the field starts with. */
  existing?: string;
  optional?: boolean;
  /** What is wrong with what was typed, or null. */
  wrong?: (value: string) => string | null;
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
  /** What depends on the answers is worked out anew while they are typed. */
  changes?: readonly string[] | ((values: Record<NoInfer<Id>, string>) => readonly string[]);
  /**
   * Both, where main has to look them up. She types meanwhile, and can confirm once they are there to read. When that
   * fails the question goes, and whoever asked it says why.
   */
  lookUp?: Promise<{ keeps: string; changes: readonly string[] }>;
  fields: readonly AskField<Id>[];
  /** Said while a field is missing, in place of "This still needs …". */
  missing?: string;
  confirm: string;
  cancel?: string;
  /** Does the work. When it fails, the panel stays open with the failure's sentence. */
  run: (values: Record<Id, string>) => Promise<unknown>;
  /** She changed her mind. */
  onLeave?: () => void;
  /** The question comes late, and she is typing elsewhere by now: her next letters are not the answer. */
  leavesFocus?: boolean;
}

export type Ask = <Id extends string>(request: AskRequest<Id>) => void;

/**
 * The one confirmation panel: what stays, what changes, what the action still needs to know.
 * `ask` opens it; `panel` is drawn anywhere on the screen and covers the whole window.
 * With `reload`, what the screen shows is read again after every action that completed.
 */
export function useAskPanel(reload?: () => Promise<unknown>): { ask: Ask; panel: ReactNode } {
  // One that comes while another is open waits for its end: she may be typing the answer to that.
  const [asked, setAsked] = useState<readonly { request: AskRequest; turn: number }[]>([]);
  const turns = useRef(0);

  const ask = useCallback(<Id extends string>(request: AskRequest<Id>) => {
    turns.current += 1;
    const next = { request: request as unknown as AskRequest, turn: turns.current };
    // Without fields the focus stays on the button that was pressed: another Enter asks the same thing, and not once more.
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
