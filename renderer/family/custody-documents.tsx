import { useState } from 'react';
import type { Attachment } from '#shared/files/replies';
import { dayOf } from '#shared/print/freshness';
import type { Ask } from '../common/ask-panel';
import { AttachFile, type Attaching, chooseFiles } from '../common/attach-file';
import { Chips } from '../common/chips';
import { Notice } from '../common/notice';
import { usePress } from '../common/press';
import { StudentSearch } from '../common/student-search';

/**
 * Explains that an attached document changes nothing on printed pages. These say that a custody note is on file only if the
 * teacher has added one.
 */
const custodyFilingSentence = (hasFlag: boolean) =>
  hasFlag
    ? 'A document attached here stays in this app’s file cabinet. The emergency sheet and the substitute’s safety page already say a custody note is on file, from the note above — not from the document.'
    : 'A document attached here stays in this app’s file cabinet. Nothing printed says a custody note is on file until one is added with “Add a custody note…” under Custody & family notes above — the document alone puts nothing on the emergency sheet.';

interface CustodyDocumentsProps {
  studentId: string;
  hasFlag: boolean;
  attachments: Attachment[];
  ask: Ask;
  reload: () => Promise<unknown>;
}

export function CustodyDocuments({ studentId, hasFlag, attachments, ask, reload }: CustodyDocumentsProps) {
  const { press, busy, answerFor, outcome } = usePress<'attach'>();
  const [name, setName] = useState('');
  const [others, setOthers] = useState<{ id: string; name: string }[]>([]);
  const documents = attachments.filter(({ tags }) => tags.includes('custody'));
  const filing = custodyFilingSentence(hasFlag);

  const attaching: Attaching = {
    from: { press, busy, answerFor },
    scope: { kind: 'student', studentIds: [studentId, ...others.map(({ id }) => id)] },
    tags: ['custody'],
    reload,
    onChosen: async ({ length }) => {
      if (length === 0) return;
      setOthers([]);
      await reload();
      return `Attached ${length} document${length === 1 ? '' : 's'}.`;
    },
  };
  const askAboutOthers = () =>
    ask({
      aria: 'Before filing a custody document under more than one child',
      title: 'This document goes in more than one child’s file',
      keeps: `It will appear in the files of: this child, ${others.map((other) => other.name).join(', ')}.`,
      changes: [
        'It is stored once and shared between them.',
        'Removing it from one child leaves the others’ copies in place.',
      ],
      fields: [],
      confirm: 'Choose the document',
      cancel: 'Not yet',
      run: () => chooseFiles(attaching),
    });

  return (
    <section className="card form">
      <h2>Custody documents</h2>
      {outcome ? (
        <Notice kind="done">
          {outcome} {filing}
        </Notice>
      ) : (
        <p className="hint">{filing}</p>
      )}
      {documents.length === 0 && <p>No custody documents attached.</p>}
      <ul className="rows wordy" hidden={documents.length === 0}>
        {documents.map((document) => (
          <li key={document.id}>
            <div>
              <b>{document.name}</b> · {dayOf(document.createdAt)}
              {document.sharedWith.length > 1 && (
                <p className="hint">
                  shared with: {document.sharedWith.map((child) => child.name).join(', ')}
                </p>
              )}
            </div>
          </li>
        ))}
      </ul>
      <StudentSearch
        id="custody-sibling"
        label="Also covers (siblings)"
        letters={2}
        without={studentId}
        text={name}
        onType={setName}
        onPick={({ id }, called) => {
          setOthers((chosen) => [...chosen.filter((other) => other.id !== id), { id, name: called }]);
          setName('');
        }}
      />
      {others.length > 0 && (
        <Chips
          label="Also filed under"
          chips={others.map((other) => ({ value: other.id, label: `${other.name} ×` }))}
          onPress={(id) => setOthers((chosen) => chosen.filter((other) => other.id !== id))}
          also={(id) => {
            const chosen = others.find((other) => other.id === id);
            return { 'aria-label': chosen && `Leave out ${chosen.name}` };
          }}
        />
      )}
      <AttachFile {...attaching} onClick={others.length > 0 ? askAboutOthers : undefined}>
        Attach a custody document…
      </AttachFile>
    </section>
  );
}
