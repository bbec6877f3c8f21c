import type { OpenedResults } from '#shared/exam-import/replies';
import { CLOSED_THE_BOX, DOOR_HINT } from '#shared/exam-import/sentences';
import { IPC } from '#shared/ipc/channels';
import { ReasonedButton } from '../common/buttons';
import { invokeMain } from '../common/client';
import { usePress } from '../common/press';

export interface Opening {
  onOpened: (results: OpenedResults) => void;
}

/** Exam results come in only this way: the teacher herself chooses a file. */
export function ExamResultsDoor({ onOpened }: Opening) {
  const { open, ...button } = useExamImport(onOpened);
  return (
    <section className="card stack">
      <div>
        <h2>Exam results</h2>
        <p className="hint">{DOOR_HINT}</p>
      </div>
      <ReasonedButton reason={null} {...button} onClick={open}>
        Bring in exam results…
      </ReasonedButton>
    </section>
  );
}

/** For a button that opens a results file: returns its action, whether it is busy, and the answer to the last press. */
export function useExamImport(onOpened: Opening['onOpened']) {
  const { press, say, answerFor, busy } = usePress<'exam-results'>();
  const open = () =>
    press('exam-results', async () => {
      const reply = await invokeMain(IPC.examImportOpen);
      if (reply.cancelled) say('exam-results', CLOSED_THE_BOX);
      else onOpened(reply);
    });
  return { open: () => void open(), busy: busy('exam-results'), afterPress: answerFor('exam-results') };
}
