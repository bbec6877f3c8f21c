import './exam-import.css';
import { useState } from 'react';
import type { BroughtIn, OpenedResults } from '#shared/exam-import/replies';
import { IPC } from '#shared/ipc/channels';
import { invokeMain } from '../common/client';
import { BackToGradebook } from './back-to-gradebook';
import { Questions } from './questions';

interface ExamImportProps {
  opened: OpenedResults;
  onFinished: () => void;
}

/** Imports one results file: asks the questions about it, then shows what was written. */
export function ExamImport({ opened, onFinished }: ExamImportProps) {
  const [broughtIn, setBroughtIn] = useState<BroughtIn | null>(null);
  const leave = async () => {
    // The teacher gets back even if the file cannot be closed.
    await invokeMain(IPC.examImportClose, { token: opened.token }).catch(() => {});
    onFinished();
  };
  if (!broughtIn) return <Questions opened={opened} onBroughtIn={setBroughtIn} onLeave={leave} />;
  return (
    <>
      <header className="screen-head">
        <h1>Exam results brought in</h1>
      </header>
      <section className="card stack">
        <p role="status">{broughtIn.summary}</p>
        <p className="hint">{broughtIn.aboutTheFile}</p>
        <BackToGradebook onPress={leave} />
      </section>
    </>
  );
}
