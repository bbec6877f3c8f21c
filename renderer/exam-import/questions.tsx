import { useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { type ImportDecisions, NO_DECISIONS, type UseFile } from '#shared/exam-import/plan';
import type { BroughtIn, OpenedResults } from '#shared/exam-import/replies';
import { fileHeader } from '#shared/exam-import/sentences';
import { whyNothingToDo, whyNotYet } from '#shared/exam-import/why-not';
import { IPC } from '#shared/ipc/channels';
import { ReasonedButton, ReasonLineToolbar } from '../common/buttons';
import { invokeMain } from '../common/client';
import { focusById } from '../common/focus';
import { useKeepPreviousData, useLastGoodData, useLoad } from '../common/load';
import { Notice } from '../common/notice';
import { usePress } from '../common/press';
import { withUseFile } from './answers';
import { BackToGradebook } from './back-to-gradebook';
import { ClassCard } from './class-card';
import { offersFor } from './offers';
import { previewGroups } from './preview-groups';
import { WhatWillHappen } from './what-will-happen';

interface QuestionsProps {
  opened: OpenedResults;
  onBroughtIn: (written: BroughtIn) => void;
  onLeave: () => Promise<void>;
}

/**
 * Collects the teacher's answers and shows what the import would do. The main process keeps the file, and makes a new plan
 * after each answer. Until that arrives, the screen shows the last one.
 */
export function Questions({ opened, onBroughtIn, onLeave }: QuestionsProps) {
  const { token, fileName, preview } = opened;
  const [answers, setAnswers] = useState(NO_DECISIONS);
  const newest = usePreview(token, answers);
  const { plan } = useLastGoodData(newest) ?? preview;
  const failure = useKeepPreviousData({ ...newest, data: newest.error ?? undefined });
  const { press, answerFor, busy } = usePress<'bring-in'>();
  const page = useStartAtFirstQuestion();

  const bringIn = () =>
    press('bring-in', async () =>
      onBroughtIn(await invokeMain(IPC.examImportApply, { token, decisions: answers })),
    );
  /** Focuses the picker that still needs an answer, which can be far above the button. */
  const goToOpenQuestion = () => {
    const pickers = [...(page.current?.querySelectorAll('select') ?? [])];
    const open = pickers.find((picker) => picker.ariaInvalid) ?? pickers.find(({ value }) => value === '');
    // Waits for the next frame, because the button first scrolls to its own message.
    if (open) requestAnimationFrame(() => focusById(open.id));
    return open !== undefined;
  };

  const groups = useMemo(() => previewGroups(plan), [plan]);
  const offers = offersFor(plan, answers);
  const older = groups.find(({ id }) => id === 'older');
  const choose = useCallback(
    (choice: UseFile, ticked: boolean) => setAnswers((now) => withUseFile(now, choice, ticked)),
    [],
  );
  return (
    <div ref={page} className="exam-import">
      <header className="screen-head">
        <h1>Bring in exam results</h1>
      </header>
      <div className="stack">
        <p className="hint">{fileHeader(fileName, plan.madeAt)}</p>
        {failure !== undefined && <Notice kind="error">{failure}</Notice>}
        {older && (
          <Notice kind="warn">
            {older.items.map(({ key, text }) => (
              <p key={key}>{text}</p>
            ))}
          </Notice>
        )}
        {plan.nothingInFile ? (
          <section className="card stack">
            <p role="status">{whyNothingToDo(plan)}</p>
            <BackToGradebook onPress={onLeave} />
          </section>
        ) : (
          <>
            {plan.classes.map((examClass) => (
              <ClassCard
                key={examClass.examClassId}
                examClass={examClass}
                answers={answers}
                offers={offers}
                onAnswer={setAnswers}
              />
            ))}
            <section className="card form">
              <h2>What will happen</h2>
              <WhatWillHappen groups={groups} onChoose={choose} />
              <ReasonLineToolbar>
                <ReasonedButton
                  className="btn main"
                  reason={whyNotYet(plan) ?? null}
                  onRefused={goToOpenQuestion}
                  busy={busy()}
                  afterPress={answerFor('bring-in')}
                  onClick={() => void bringIn()}
                >
                  {busy() ? 'Working…' : 'Bring these in'}
                </ReasonedButton>
                <button type="button" className="btn" onClick={() => void onLeave()}>
                  Leave without bringing anything in
                </button>
              </ReasonLineToolbar>
            </section>
          </>
        )}
      </div>
    </div>
  );
}

/**
 * Requests one preview at a time. The next request contains all answers given meanwhile. Otherwise, a series of quick
 * answers would block the main process.
 */
function usePreview(token: string, answers: ImportDecisions) {
  const [decisions, ask] = useState(answers);
  const preview = useLoad(IPC.examImportPreview, decisions === NO_DECISIONS ? null : { token, decisions });
  if (decisions !== answers && !preview.loading) ask(answers);
  return preview;
}

/** Also scrolls to the top: the page that was here before may have been scrolled far down. */
function useStartAtFirstQuestion() {
  const page = useRef<HTMLDivElement>(null);
  useEffect(() => {
    page.current?.scrollIntoView();
    page.current?.querySelector('select')?.focus({ preventScroll: true });
  }, []);
  return page;
}
