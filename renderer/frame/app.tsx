import './frame.css';
import { useCallback, useLayoutEffect, useRef, useState } from 'react';
import { IPC } from '#shared/ipc/channels';
import type { AppStatusReply } from '#shared/shell/replies';
import { invokeMain, mainEvents, onMainEvent } from '../common/client';
import { Notice } from '../common/notice';
import { errorMessage } from '../common/press';
import { Waiting } from '../common/waiting';
import { BlockedScreen, ConcealCover, FirstRun } from '../shell';
import { ScreenBoundary } from './boundary';
import { Brand } from './brand';
import { useFocusNet } from './focus-net';
import { useWindowKeys } from './keys';
import { WorkingFrame } from './working-frame';

/** The root of the main window. Reads the program's status, and shows what belongs to it. */
export function App() {
  const [status, setStatus] = useState<AppStatusReply | null>(null);
  const [failure, setFailure] = useState<string | null>(null);
  const [concealed, setConcealed] = useState(false);
  /**
   * How often the teacher has hidden the screen. If this changes during a request, the answer must not show the screen
   * again.
   */
  const timesHidden = useRef(0);
  useFocusNet();

  const loadStatus = useCallback(async () => {
    const before = timesHidden.current;
    try {
      const record = await invokeMain(IPC.appStatus);
      setStatus(record);
      if (timesHidden.current === before) setConcealed(record.concealed);
      setFailure(null);
    } catch (failed) {
      setFailure(errorMessage(failed));
    }
  }, []);

  // A layout effect sends the request before the first paint. The answer then arrives while the browser is still painting.
  useLayoutEffect(() => {
    void loadStatus();
    const { concealChanged, backupStateChanged } = mainEvents();
    const deaf = [
      onMainEvent(concealChanged, (event) => setConcealed(Boolean(event.concealed))),
      // The status also says whether the last backup went well.
      onMainEvent(backupStateChanged, () => void loadStatus()),
    ];
    return () => {
      for (const stop of deaf) stop();
    };
  }, [loadStatus]);

  // Covers the screen without waiting for main, which may be busy: somebody may stand at the teacher's desk.
  const hide = () => {
    timesHidden.current += 1;
    setConcealed(true);
    void invokeMain(IPC.conceal).catch(() => {});
  };
  const reveal = () => {
    const before = timesHidden.current;
    void invokeMain(IPC.reveal).then(
      () => {
        if (timesHidden.current === before) setConcealed(false);
      },
      () => {},
    );
  };

  const notice = failure && <Notice kind="error">{failure}</Notice>;
  const working = status && status.status !== 'blocked' && status.status !== 'first-run';
  return (
    <ScreenBoundary>
      {/* Nothing under the cover can get keys, clicks or the focus. */}
      <div inert={concealed}>
        {working ? (
          <WorkingFrame status={status} concealed={concealed} onHide={hide} notice={notice} />
        ) : (
          <Welcome onHide={hide}>
            {notice}
            <BeforeWork status={status} onDone={loadStatus} />
          </Welcome>
        )}
      </div>
      {concealed && (
        <ConcealCover covers={status?.status === 'ready' ? 'class-data' : 'setup'} onReveal={reveal} />
      )}
    </ScreenBoundary>
  );
}

function Welcome({ onHide, children }: { onHide: () => void; children: React.ReactNode }) {
  useWindowKeys({ onHide });
  return (
    <main className="welcome">
      <Brand />
      {children}
    </main>
  );
}

function BeforeWork({ status, onDone }: { status: AppStatusReply | null; onDone: () => Promise<void> }) {
  if (!status) return <Waiting>Starting…</Waiting>;
  if (status.status === 'blocked') {
    return (
      <BlockedScreen
        title={status.blockedTitle ?? 'Orvane cannot start'}
        reason={status.blockedReason ?? ''}
        opensWithPassphrase={status.opensWithPassphrase}
      />
    );
  }
  return <FirstRun facts={status.firstRun} onDone={onDone} />;
}
