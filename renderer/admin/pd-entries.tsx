import { formatHours } from '#shared/admin/pd';
import type { PdEntry } from '#shared/admin/replies';
import { IPC } from '#shared/ipc/channels';
import { AttachFile } from '../common/attach-file';
import { ReasonedButton } from '../common/buttons';
import { invokeMain } from '../common/client';
import { EmptyState } from '../common/empty-state';
import { RecordRow } from '../common/record-row';
import { useSteadyOrder } from '../common/steady-order';
import type { Changes } from './log-hours';

interface PdEntriesProps extends Changes {
  yearId: string;
  entries: PdEntry[];
}

export function PdEntries({ entries, ...row }: PdEntriesProps) {
  return (
    <section className="card">
      <h2>Entries</h2>
      {entries.length === 0 && (
        <EmptyState
          kind="allClear"
          message="No hours logged yet."
          detail="Hours you record are totalled against each window above, and survive a year rollover — they are yours, not the year's."
        />
      )}
      <ul className="rows wordy">
        {useSteadyOrder(entries)?.map((entry) => (
          <EntryRow key={entry.id} entry={entry} {...row} />
        ))}
      </ul>
    </section>
  );
}

function EntryRow({
  entry,
  yearId,
  actions,
  onDone,
  reload,
}: Omit<PdEntriesProps, 'entries'> & { entry: PdEntry }) {
  const { id: entryId, date, hoursHundredths, category, provider, topic, attachmentId } = entry;
  const { press, busy, answerFor, say } = actions;
  const [attach, unlink, remove] = [`attach ${entryId}`, `unlink ${entryId}`, `remove ${entryId}`];
  const which = `${date}, ${topic ?? category}`;

  return (
    <RecordRow
      about={
        <>
          <p>
            <b>{date}</b> · {formatHours(hoursHundredths)} h · {category}
            {provider && ` · ${provider}`} {attachmentId && <span className="tag">certificate on file</span>}
          </p>
          {topic && <p className="hint">{topic}</p>}
        </>
      }
    >
      {attachmentId ? (
        <ReasonedButton
          className="btn in-row"
          aria-label={`Unlink certificate: ${which}`}
          reason={null}
          busy={busy(unlink)}
          afterPress={answerFor(unlink)}
          onClick={() =>
            press(unlink, async () => {
              await invokeMain(IPC.pdAttachCertificate, { entryId, attachmentId: null });
              onDone('Unlinked. The file itself is still in Files.');
            })
          }
        >
          Unlink certificate
        </ReasonedButton>
      ) : (
        <AttachFile
          className="btn in-row"
          from={{
            press: (_, run) => press(attach, run),
            busy: () => busy(attach),
            answerFor: () => answerFor(attach),
          }}
          scope={{ kind: 'year', yearId }}
          tags={['pd']}
          reload={reload}
          onChosen={async ([certificate]) => {
            if (!certificate) return say(attach, 'Nothing was chosen.');
            await invokeMain(IPC.pdAttachCertificate, { entryId, attachmentId: certificate.id });
            onDone('Certificate filed with that entry.');
          }}
        >
          Attach certificate…
        </AttachFile>
      )}
      <ReasonedButton
        className="btn in-row"
        aria-label={`Remove: ${which}`}
        reason={null}
        busy={busy(remove)}
        afterPress={answerFor(remove)}
        onClick={() =>
          press(remove, async () => {
            await invokeMain(IPC.pdVoidEntry, { entryId, reason: 'logged in error' });
            onDone('Removed.');
          })
        }
      >
        Remove
      </ReasonedButton>
    </RecordRow>
  );
}
