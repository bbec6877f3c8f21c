import { useState } from 'react';
import { IPC } from '#shared/ipc/channels';
import { counted } from '#shared/text/sentence';
import { invokeMain } from '../common/client';
import { EmptyState } from '../common/empty-state';
import { useLastGoodData, useLoad } from '../common/load';
import { useMinute } from '../common/minute';
import { Notice } from '../common/notice';
import { usePress } from '../common/press';
import { FairPicker, type PickerSession } from './fair-picker';
import type { ClassInView } from './view';

export function PickerTab({ yearId, sectionId, date, roster, nameOf }: ClassInView) {
  const { press, answerFor } = usePress();
  const [open, setOpen] = useState<{ opening: Promise<PickerSession>; session: PickerSession | null } | null>(
    null,
  );
  const { today, time } = useMinute();
  const pullouts = useLoad(IPC.pulloutOutNow, date === today ? { yearId, date, time } : null);
  const out = useLastGoodData(pullouts)?.out;
  const inTheHat = roster.filter(
    ({ id, present, coldCallFree }) =>
      present && !coldCallFree && !out?.some(({ studentId }) => studentId === id),
  ).length;

  // The click itself starts the session. An effect could run twice, and would then store two sessions.
  const start = () => {
    const opening = invokeMain(IPC.pickerStart, { yearId, sectionId, date }).then(({ session }) => session);
    setOpen({ opening, session: null });
    void press('open', async () => {
      const session = await opening;
      // The teacher may have closed the picker meanwhile.
      setOpen((now) => (now?.opening === opening ? { opening, session } : now));
    });
  };
  const refused = answerFor('open');
  return (
    <>
      {refused && <Notice kind="error">{refused}</Notice>}
      {(out || !pullouts.loading) && (
        <section className="card stack">
          <p>
            {counted(inTheHat, 'student is', 'students are')} in the hat for {date}. The picker opens full
            screen; Escape closes it.
          </p>
          <button type="button" className="btn main" onClick={start}>
            Open the picker…
          </button>
        </section>
      )}
      <PickerSessions sectionId={sectionId} />
      {open && (
        <FairPicker
          {...open}
          // The answer to the last pick can arrive after the picker was closed. It must not open the picker again.
          onSession={(session) =>
            setOpen((now) => (now?.session?.id === session.id ? { ...now, session } : now))
          }
          refused={refused}
          nameOf={nameOf}
          onClose={() => setOpen(null)}
        />
      )}
    </>
  );
}

function PickerSessions({ sectionId }: { sectionId: string }) {
  const { data, error } = useLoad(IPC.pickerSessions, { sectionId, limit: 10 });
  if (error) return <Notice kind="error">{error}</Notice>;
  if (!data) return null;
  return (
    <section className="card">
      {data.sessions.length === 0 ? (
        <EmptyState
          kind="allClear"
          message="No picker sessions yet."
          detail="Each fair-picker round is kept here so you can see who has been called and who has not."
        />
      ) : (
        <>
          <h2>Recent sessions</h2>
          <ul className="rows">
            {data.sessions.map(({ id, date, pickCount, participantCount }) => (
              <li key={id}>
                {date} · {pickCount} picked of {participantCount} eligible
              </li>
            ))}
          </ul>
        </>
      )}
    </section>
  );
}
