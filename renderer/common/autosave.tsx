import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { RefusalHint } from './buttons';
import { typedFault } from './field-check';
import { Field } from './fields';
import { useWhenLeft } from './when-left';

interface Keeping {
  /**
   * The key of what the text is about, such as a class and day. Typed text belongs to this place until it is saved, even if
   * the teacher chooses another place meanwhile.
   */
  place?: string;
  /**
   * The saved text, or undefined while it loads. Until then the field is read-only, unless `add` is given. So no text is
   * overwritten before the teacher has seen it.
   */
  stored: string | undefined;
  /**
   * Lets the teacher type before `stored` has loaded. Her text is then added after the saved one. If she leaves before that,
   * this is called with her text, and has to add it to the saved one (`appendText`). Resolves to whether that succeeded.
   */
  add?: ((words: string) => Promise<boolean>) | null;
  /**
   * Saves a changed text, and resolves to true if that succeeded. `fault` says what is wrong with the text. If it is given,
   * this only has to show it. `putBack` drops what was typed.
   */
  keep: (text: string, fault: string | undefined, putBack: () => void) => Promise<unknown>;
  /**
   * Also saves at every pause. The teacher may write such a text for half an hour, and an empty battery causes no blur
   * event.
   */
  isLong?: boolean;
}

const PAUSE_MS = 2000;

/** Marks text that is only saved when the teacher leaves its place. The save may still be refused. */
const SOON = 'soon';

/** Adds text that was typed before the saved one had loaded. */
export const appendText = (stored: string, words: string) => (stored.trim() ? `${stored}\n${words}` : words);

const sameText = (one: string | undefined, other: string | undefined) => one?.trim() === other?.trim();

/** Saves a text without a button, as soon as the teacher leaves its field, its screen or the program. */
export function useAutosave({ place = '', stored: read, add, keep, isLong = false }: Keeping) {
  const [typed, setTyped] = useState<Readonly<Record<string, string | undefined>>>({});
  const box = useRef<HTMLInputElement & HTMLTextAreaElement>(null);
  /** The text that is being saved, by place. */
  const onItsWay = useRef<Record<string, { text: string } | undefined>>({}).current;
  /** The places where the teacher began to type before the saved text had loaded. */
  const early = useRef(new Set<string>()).current;
  const isEarly = early.has(place);
  /**
   * The places whose early text is being added to the saved one. Until that is done, `read` is out of date. The texts are
   * added one after the other.
   */
  const [adding, setAdding] = useState<readonly string[]>([]);
  const lastAdded = useRef<Promise<unknown>>(Promise.resolve());
  const stored = adding.includes(place) ? undefined : read;
  const kept = useRef<Record<string, string>>({}).current;
  const [keptPlace, setKeptPlace] = useState<string | null>(null);
  const [tried, setTried] = useState<string | null>(null);
  const text = typed[place];
  const type = (next: string | undefined) => setTyped((now) => ({ ...now, [place]: next }));

  // A layout effect puts both texts together before the next key. Otherwise that key would change the early text alone,
  // which would then replace the saved one.
  useLayoutEffect(() => {
    if (stored === undefined || !early.delete(place)) return;
    setTyped(({ [place]: words, ...others }) =>
      words?.trim() ? { ...others, [place]: appendText(stored, words) } : others,
    );
  }, [place, stored, early]);

  // Drops the typed text, so that the field shows the saved one: once both are equal, or if the typed text was saved and
  // something else has replaced it since. If the saved text only lacks the blank at the end, the typed one stays: the
  // teacher may be typing on after the blank.
  useEffect(() => {
    setTyped((now) => {
      const text = now[place];
      const isOver = text === stored || (text === kept[place] && !sameText(text, stored));
      return text !== undefined && isOver ? { ...now, [place]: undefined } : now;
    });
  }, [place, stored, kept]);

  const leave = async () => {
    if (text === undefined || text === onItsWay[place]?.text) return;
    // `stored` is undefined while it loads. Text that was typed before the first load (`early`) cannot be saved here: the
    // saved text is still missing in it, even if that has loaded since this render. Text that was typed later contains the
    // saved one.
    if (stored === undefined && (!add || isEarly)) return;
    // The teacher has typed the saved text again. If another text is being saved, this one still has to be sent after it.
    if (text === stored && !onItsWay[place]) return type(undefined);
    // This text was sent before, and `keep` succeeded. If `stored` is still different, the teacher may have to confirm the
    // change first.
    if (text === kept[place]) return;
    const sent = { text };
    onItsWay[place] = sent;
    const done = await keep(text, box.current ? typedFault(box.current) : undefined, () => type(undefined));
    if (onItsWay[place] !== sent) return;
    onItsWay[place] = undefined;
    if (done === true) kept[place] = text;
    setKeptPlace(done === true ? place : null);
    setTried(text);
  };
  const leaveEarly = async () => {
    if (!text?.trim() || !add) return;
    early.delete(place);
    type(undefined);
    setAdding((others) => [...others, place]);
    const added = lastAdded.current.then(() => add(text));
    lastAdded.current = added;
    const isAdded = await added;
    if (!isAdded) {
      early.add(place);
      setTyped((now) => ({ ...now, [place]: appendText(text, now[place] ?? '').trimEnd() }));
    }
    setAdding((all) => all.toSpliced(all.indexOf(place), 1));
  };
  useWhenLeft(() => (early.has(place) ? leaveEarly() : leave()), place);
  const keepMeanwhile = useEffectEvent(leave);
  useEffect(() => {
    if (!isLong || text === undefined) return;
    const pause = setTimeout(() => void keepMeanwhile(), PAUSE_MS);
    return () => clearTimeout(pause);
  }, [isLong, text]);

  const pending = text !== undefined && (!sameText(text, stored) || onItsWay[place] !== undefined);
  return {
    /** Whether the field holds text that is not saved. */
    pending,
    /** Whether the text in the field was typed just now, and is saved. */
    justKept: keptPlace === place && !pending,
    attributes: {
      ref: box,
      value: text ?? stored ?? '',
      readOnly: stored === undefined && !add,
      'data-half-typed': adding.length > 0 ? 'sending' : undefined,
      // `data-kept` is empty if the text is saved, and `SOON` if it will be saved without a press. It is absent if the text
      // was refused, or while the saved text, to which this one will be added, is still loading.
      'data-kept':
        !pending || text === kept[place] ? '' : text === tried || stored === undefined ? undefined : SOON,
      onChange: ({ target }: { target: { value: string } }) => {
        delete kept[place];
        if (stored === undefined && text === undefined) early.add(place);
        type(target.value);
      },
      onBlur: leave,
    },
  };
}

interface AutosaveFieldProps extends Pick<Keeping, 'stored'> {
  id: string;
  label: string;
  longest?: number | undefined;
  /** The number of lines. If absent, the field is a single-line input. */
  rows?: number;
  onKeep: (text: string, putBack: () => void) => Promise<unknown>;
  /** Why the text was not saved, or null. */
  answer: string | null;
}

export function AutosaveField({ id, label, longest, rows, stored, onKeep, answer }: AutosaveFieldProps) {
  const [fault, setFault] = useState<string | null>(null);
  const { attributes } = useAutosave({
    stored,
    keep: async (text, wrong, putBack) => {
      setFault(wrong ?? null);
      return wrong ? false : onKeep(text, putBack);
    },
  });
  return (
    <div>
      <Field
        {...{ id, label, longest, wrong: fault }}
        control={(described) =>
          rows === undefined ? (
            <input {...described} {...attributes} />
          ) : (
            <textarea {...described} {...attributes} rows={rows} />
          )
        }
      />
      <RefusalHint sentence={answer} />
    </div>
  );
}
