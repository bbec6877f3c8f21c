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

/** One results file, from the questions it raises to what was written. */
export function ExamImport({ opened, onFinished }: ExamImportProps) {
  const [broughtIn, setBroughtIn] = useState<BroughtIn | null>(null);
  const leave = async () => {
    // Whatever becomes of the file, she is on her way back.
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
