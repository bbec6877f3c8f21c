import { useEffect, useRef, useState } from 'react';
import { RefusalHint } from '../common/buttons';
import { typedFault } from '../common/field-check';
import { Field } from '../common/fields';

interface KeptTextProps {
  id: string;
  label: string;
  hint?: string;
  longest?: number | undefined;
  /** Lines; one line without it. */
  rows?: number;
  stored: string;
  /** Called when the field is left with another text in it. `putBack` shows again what is stored. */
  onKeep: (text: string, putBack: () => void) => Promise<unknown>;
  /** Why it was not kept, or null. */
  answer: string | null;
}

/** A text that needs no button: it is kept as soon as the field is left, the screen or the program with it. */
export function KeptText({ id, label, hint, longest, rows, stored, onKeep, answer }: KeptTextProps) {
  const [typed, setTyped] = useState<string | null>(null);
  const [fault, setFault] = useState<string | null>(null);
  const field = useRef<HTMLInputElement & HTMLTextAreaElement>(null);
  const onItsWay = useRef<string | null>(null);

  const keep = () => {
    if (typed === null || typed === onItsWay.current) return;
    const wrong = field.current ? typedFault(field.current) : undefined;
    setFault(wrong ?? null);
    if (wrong) return;
    if (typed.trim() === stored.trim()) {
      setTyped(null);
      return;
    }
    onItsWay.current = typed;
    void onKeep(typed, () => setTyped(null)).then(() => {
      onItsWay.current = null;
    });
  };
  const latestKeep = useRef(keep);
  latestKeep.current = keep;
  useEffect(() => {
    const leave = () => latestKeep.current();
    window.addEventListener('pagehide', leave);
    return () => {
      window.removeEventListener('pagehide', leave);
      leave();
    };
  }, []);

  return (
    <div>
      <Field
        {...{ id, label, hint, longest, wrong: fault }}
        control={(described) => {
          const attributes = {
            ...described,
            ref: field,
            value: typed ?? stored,
            onChange: ({ target }: { target: { value: string } }) => setTyped(target.value),
            onBlur: keep,
          };
          return rows === undefined ? <input {...attributes} /> : <textarea {...attributes} rows={rows} />;
        }}
      />
      <RefusalHint sentence={answer} />
    </div>
  );
}
