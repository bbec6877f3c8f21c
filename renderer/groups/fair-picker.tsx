import { useEffect, useRef, useState } from 'react';
import type { PickOutcome } from '#shared/groups/kinds';
import { IPC } from '#shared/ipc/channels';
import type { Reply } from '#shared/ipc/contract';
import { ReasonedButton } from '../common/buttons';
import { invokeMain } from '../common/client';
import { Notice } from '../common/notice';
import { usePress } from '../common/press';
import { Projected } from '../common/projector-overlay';
import { fitting } from '../common/room-plan';
import type { ClassInView } from './view';

export type PickerSession = Reply<'picker:start'>['session'];

interface FairPickerProps extends Pick<ClassInView, 'nameOf'> {
  /** Null until the session has started, and if it could not be started. */
  session: PickerSession | null;
  /** Resolves when the session has started. The teacher can draw the first name before that: the draw waits for it. */
  opening: Promise<PickerSession>;
  onSession: (session: PickerSession) => void;
  refused: string | null;
  onClose: () => void;
}

const NO_NAME = 'Draw a name first — this records what happened to the one on screen.';

/** Shows the class one drawn name at a time. Nothing here may reveal which children are not called on. */
export function FairPicker({ session, opening, onSession, refused, nameOf, onClose }: FairPickerProps) {
  const [drawn, setDrawn] = useState<string | null>(null);
  const { press, answerFor, busy } = usePress<'draw' | PickOutcome>();
  const name = (studentId: string) => nameOf(studentId) ?? '—';

  const draw = () =>
    press('draw', async () => {
      const { id: sessionId } = await opening;
      const { draw } = await invokeMain(IPC.pickerDraw, { sessionId });
      setDrawn(draw.studentId);
    });
  /** Removes the name at once, so that the teacher can draw the next one while the outcome is being saved. */
  const record = (outcome: PickOutcome) =>
    press(outcome, async () => {
      if (!session || !drawn) return;
      const sessionId = session.id;
      setDrawn(null);
      try {
        await invokeMain(IPC.pickerRecord, { sessionId, studentId: drawn, outcome });
      } catch (refused) {
        setDrawn((now) => now ?? drawn);
        throw refused;
      }
      const after = await invokeMain(IPC.pickerSession, { sessionId });
      if (after.session) onSession(after.session);
    });

  useWholeWindowKeys((key) => {
    const answered = drawn !== null && { p: 'picked' as const, s: 'skipped' as const }[key];
    if (answered) void record(answered);
    else if ((key === ' ' || key === 'enter') && !drawn && !refused && !busy('draw')) void draw();
  });

  const called = (outcome: PickOutcome) =>
    (session?.picks ?? []).filter((pick) => pick.outcome === outcome).map(({ studentId }) => name(studentId));
  const [picked, skipped] = [called('picked'), called('skipped')];
  const control = (key: 'draw' | PickOutcome, reason: string | null) => ({
    reason,
    waitsForPress: true,
    busy: busy('draw'),
    afterPress: answerFor(key),
  });
  return (
    <Projected
      title="Pick a student"
      subtitle={[
        session ? `${session.participants.length} in the hat` : 'Opening session…',
        `${picked.length} picked`,
        `${skipped.length} skipped`,
      ].join(' · ')}
      className="fair-picker"
      onClose={onClose}
    >
      {refused && <Notice kind="error">{refused}</Notice>}
      <p
        className={drawn ? 'drawn' : 'drawn nobody'}
        style={drawn ? fitting(name(drawn)) : undefined}
        role="status"
      >
        {drawn ? name(drawn) : 'Press space to draw'}
      </p>
      <div className="controls" data-once>
        <ReasonedButton
          className="btn main"
          {...control('draw', session || !refused ? null : 'Start a round first and this will draw from it.')}
          onClick={draw}
        >
          Draw a name (space)
        </ReasonedButton>
        <ReasonedButton {...control('picked', drawn ? null : NO_NAME)} onClick={() => record('picked')}>
          Picked (P)
        </ReasonedButton>
        <ReasonedButton {...control('skipped', drawn ? null : NO_NAME)} onClick={() => record('skipped')}>
          Not ready — skip (S)
        </ReasonedButton>
      </div>
      <footer>
        <h2>Called so far</h2>
        {picked.length > 0 ? <p>{picked.join(' · ')}</p> : <p className="hint">Nobody yet</p>}
        {skipped.length > 0 && <p className="hint">Skipped: {skipped.join(' · ')}</p>}
      </footer>
    </Projected>
  );
}

const OWN_KEYS = [' ', 'enter', 'p', 's'];

/** Handles the keys wherever the focus is. Otherwise the space bar would press the button that was clicked last. */
function useWholeWindowKeys(onKey: (key: string) => void): void {
  const latest = useRef(onKey);
  latest.current = onKey;
  useEffect(() => {
    const listen = (event: KeyboardEvent) => {
      const key = event.key.toLowerCase();
      if (!OWN_KEYS.includes(key) || event.ctrlKey || event.metaKey || event.altKey) return;
      event.preventDefault();
      event.stopPropagation();
      if (!event.repeat) latest.current(key);
    };
    window.addEventListener('keydown', listen, true);
    return () => window.removeEventListener('keydown', listen, true);
  }, []);
}
