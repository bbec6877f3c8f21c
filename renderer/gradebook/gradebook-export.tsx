import { IPC } from '#shared/ipc/channels';
import { ReasonedButton, ReasonLineToolbar } from '../common/buttons';
import { invokeMain } from '../common/client';
import { DocumentExit } from '../common/document-exit';
import { useMessageFor } from '../common/notice';
import { usePress } from '../common/press';

interface GradebookExportProps {
  sectionId: string;
  subjectId: string | undefined;
  gradingPeriodId: string;
}

export function GradebookExport({ sectionId, subjectId, gradingPeriodId }: GradebookExportProps) {
  const [message, setMessage] = useMessageFor(`${sectionId} ${subjectId} ${gradingPeriodId}`);
  const { press, answerFor, say, busy } = usePress<'csv'>();

  const saveCsv = () =>
    press('csv', async () => {
      const saved = await invokeMain(IPC.gradeExportCsv, { sectionId, gradingPeriodId, destination: 'save' });
      if (saved.cancelled) {
        say('csv', 'Nothing was saved — you closed the save box.');
        return;
      }
      const rows = saved.rows === 1 ? '1 row' : `${saved.rows} rows`;
      setMessage(`${rows} saved to ${saved.savedTo ?? 'the file you chose'}.`);
    });

  return (
    <section className="card">
      <h2>Print &amp; export</h2>
      <p className="hint">
        A CSV of this class’s scores, with a subject column — the escape hatch that spares double-entry into
        district systems. Choose where to save it and Orvane writes the file, then tells you how many rows
        went into it.
      </p>
      <ReasonLineToolbar className="toolbar exits" note={message}>
        <DocumentExit
          what="the class summary"
          templateId="gradebook-print"
          params={{ sectionId, subjectId, gradingPeriodId }}
          reason={subjectId ? null : 'Choose a subject first — the summary covers one subject at a time.'}
          busy={busy()}
          onDelivered={setMessage}
        />
        <ReasonedButton reason={null} busy={busy()} afterPress={answerFor('csv')} onClick={saveCsv}>
          Save CSV…
        </ReasonedButton>
      </ReasonLineToolbar>
    </section>
  );
}
