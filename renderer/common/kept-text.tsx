import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { RefusalHint } from './buttons';
import { typedFault } from './field-check';
import { Field } from './fields';
import { useWhenLeft } from './when-left';

interface Keeping {
  /** Whose text it is. What was typed belongs there until it is kept, whatever is chosen since. */
  place?: string;
  /** What is on file. While it is undefined, nothing can be written over it. */
  stored: string | undefined;
  /**
   * Lets her type before `stored` is here: her words go behind it. Called with them when the place is left even earlier, to
   * file them there (`wordsBehind`). With true that was done.
   */
  add?: ((words: string) => Promise<boolean>) | null;
  /**
   * Called with another text than the stored one; with true it was kept. With a fault there is only that to say.
   * `putBack` drops what was typed.
   */
  keep: (text: string, fault: string | undefined, putBack: () => void) => Promise<unknown>;
  /** She may write in it for half an hour, so each pause keeps it too: an empty battery leaves no box. */
  isLong?: boolean;
}

const PAUSE_MS = 2000;

/** It is sent as its place is left, and may be refused. */
const SOON = 'soon';

/** What was typed before the text on file was here to be seen. */
export const wordsBehind = (stored: string, words: string) => (stored.trim() ? `${stored}\n${words}` : words);

const sameText = (one: string | undefined, other: string | undefined) => one?.trim() === other?.trim();

/** For a text that needs no button: it is kept as soon as its box is left, its screen or the program with it. */
export function useKeptText({ place = '', stored: read, add, keep, isLong = false }: Keeping) {
  const [typed, setTyped] = useState<Readonly<Record<string, string | undefined>>>({});
  const box = useRef<HTMLInputElement & HTMLTextAreaElement>(null);
  /** By place, what was sent last and is not answered yet. */
  const onItsWay = useRef<Record<string, { text: string } | undefined>>({}).current;
  /** Where she began to type before anything was there. */
  const early = useRef(new Set<string>()).current;
  const isEarly = early.has(place);
  /** Places whose early words are on their way: what was read of them is older. One goes after the other. */
  const [adding, setAdding] = useState<readonly string[]>([]);
  const lastAdded = useRef<Promise<unknown>>(Promise.resolve());
  const stored = adding.includes(place) ? undefined : read;
  const kept = useRef<Record<string, string>>({}).current;
  const [keptPlace, setKeptPlace] = useState<string | null>(null);
  const [tried, setTried] = useState<string | null>(null);
  const text = typed[place];
  const type = (next: string | undefined) => setTyped((now) => ({ ...now, [place]: next }));

  // At once with the text on file: a letter between the two would be taken for all there is.
  useLayoutEffect(() => {
    if (stored === undefined || !early.delete(place)) return;
    setTyped(({ [place]: words, ...others }) =>
      words?.trim() ? { ...others, [place]: wordsBehind(stored, words) } : others,
    );
  }, [place, stored, early]);

  // What is on file by now is the file's own text again, and so is what has changed there since. Some texts are filed
  // without the blank at their end, behind which she may be typing on.
  useEffect(() => {
    setTyped((now) => {
      const text = now[place];
      const isOver = text === stored || (text === kept[place] && !sameText(text, stored));
      return text !== undefined && isOver ? { ...now, [place]: undefined } : now;
    });
  }, [place, stored, kept]);

  const leave = async () => {
    if (text === undefined || text === onItsWay[place]?.text) return;
    // What was there when she typed is in it, also when that is being read once more. Early words alone are not the whole
    // text, even if the rest has come since she pressed.
    if (stored === undefined && (!add || isEarly)) return;
    // Typed back to what it was, it still has to go behind what is on its way.
    if (text === stored && !onItsWay[place]) return type(undefined);
    // Main has it, though it may still ask whether she wants it.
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
      setTyped((now) => ({ ...now, [place]: wordsBehind(text, now[place] ?? '').trimEnd() }));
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
    /** Something stands in the box that is not on file. */
    pending,
    /** What stands in the box was typed just now, and is on file. */
    justKept: keptPlace === place && !pending,
    attributes: {
      ref: box,
      value: text ?? stored ?? '',
      readOnly: stored === undefined && !add,
      'data-half-typed': adding.length > 0 ? 'sending' : undefined,
      // It is kept without her, unless it was refused, or what it goes behind is not here yet.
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

interface KeptTextProps extends Pick<Keeping, 'stored'> {
  id: string;
  label: string;
  longest?: number | undefined;
  /** Lines; one line without it. */
  rows?: number;
  onKeep: (text: string, putBack: () => void) => Promise<unknown>;
  /** Why it was not kept, or null. */
  answer: string | null;
}

export function KeptText({ id, label, longest, rows, stored, onKeep, answer }: KeptTextProps) {
  const [fault, setFault] = useState<string | null>(null);
  const { attributes } = useKeptText({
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
