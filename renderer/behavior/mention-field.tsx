import { type KeyboardEvent, useEffect, useRef, useState } from 'react';
import { mentionToken, type PeerRosterEntry, renderPeerReferences } from '#shared/behavior/peer-refs';
import { Field } from '../common/fields';
import {
  likeliest,
  type MentionQuery,
  mentionQuery,
  peerNames,
  suggestedPeers,
  whoIsMeant,
} from './mentions';

interface MentionFieldProps {
  id: string;
  label: string;
  longest?: number;
  rows?: number;
  value: string;
  onChange: (value: string) => void;
  /** Everybody who can be referred to. */
  roster: readonly PeerRosterEntry[];
  /** Those who are not offered: the text is about them. */
  without?: readonly string[];
}

/** A text in which another child is a reference, picked after an at sign, and never a typed name. */
export function MentionField({
  value,
  onChange,
  roster,
  without = [],
  rows = 4,
  ...labelled
}: MentionFieldProps) {
  const { id } = labelled;
  const area = useRef<HTMLTextAreaElement>(null);
  const [query, setQuery] = useState<MentionQuery | null>(null);
  const found = suggestedPeers(query, roster, without);
  const [chosen, setMarked] = useState<number | null>(null);
  const marked = chosen ?? likeliest(query, found);
  const names = peerNames(roster);
  const printed = renderPeerReferences(value, { roster, style: 'initials' });

  // The list can reach under the edge of a panel.
  const lit = found.length > 0 ? `${id}-peer-${marked}` : undefined;
  useEffect(() => {
    if (lit) document.getElementById(lit)?.scrollIntoView({ block: 'nearest' });
  }, [lit]);

  const look = () => {
    const now = area.current && mentionQuery(area.current.value, area.current.selectionStart);
    if (now?.text !== query?.text) setMarked(null);
    setQuery(now);
  };

  const pick = ({ studentId }: PeerRosterEntry) => {
    const field = area.current;
    if (!field || !query) return;
    field.focus();
    field.setSelectionRange(query.at, field.selectionEnd);
    // Typed for her, so that Ctrl+Z takes it back and the caret stands behind it.
    document.execCommand('insertText', false, `${mentionToken(studentId)} `);
    setQuery(null);
  };

  const onKeyDown = (event: KeyboardEvent) => {
    if (!query || event.nativeEvent.isComposing) return;
    const to = { ArrowDown: marked + 1, ArrowUp: marked - 1 }[event.key];
    const peer = found[marked];
    if (event.key === 'Escape') setQuery(null);
    else if (!peer) return;
    else if (event.key === 'Enter' || event.key === 'Tab') pick(peer);
    else if (to !== undefined) setMarked(Math.min(Math.max(to, 0), found.length - 1));
    else return;
    event.preventDefault();
    event.stopPropagation();
  };

  return (
    <div className="mention-field">
      <Field
        {...labelled}
        hint={[
          ...(query && found.length === 0 ? ['No student matches that. Keep typing, or press Escape.'] : []),
          ...(printed === value
            ? []
            : [
                <>
                  Prints as: <em>{printed}</em>
                </>,
              ]),
          ...whoIsMeant(value, roster),
          'Type @ to refer to another student — printed copies show initials.',
        ]}
        control={(described) => (
          <>
            <textarea
              {...described}
              ref={area}
              rows={rows}
              aria-autocomplete="list"
              aria-controls={`${id}-peers`}
              aria-activedescendant={lit}
              value={value}
              onChange={(event) => {
                onChange(event.target.value);
                look();
              }}
              onKeyDown={onKeyDown}
              // Not after Escape, or the list would be back as soon as the key is let go.
              onKeyUp={(event) => event.key !== 'Escape' && look()}
              onClick={look}
              onBlur={() => setQuery(null)}
            />
            <div className="peers-place">
              <div className="found peers" id={`${id}-peers`} role="listbox" aria-label="Students">
                {found.map((peer, index) => (
                  <button
                    key={peer.studentId}
                    id={`${id}-peer-${index}`}
                    type="button"
                    role="option"
                    tabIndex={-1}
                    aria-selected={index === marked}
                    onMouseMove={() => index !== marked && setMarked(index)}
                    // The focus stays where the text is typed.
                    onMouseDown={(event) => event.preventDefault()}
                    onClick={() => pick(peer)}
                  >
                    {names.get(peer.studentId)}
                  </button>
                ))}
              </div>
            </div>
          </>
        )}
      />
    </div>
  );
}
