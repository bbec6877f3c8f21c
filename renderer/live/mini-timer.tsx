import { useTimer } from './timer';

/** The timer at the foot of the sidebar, on every screen. */
export function MiniTimer({ onOpen }: { onOpen: () => void }) {
  const { active, finished, clock, state } = useTimer();
  if (!active) return null;
  return (
    <button
      type="button"
      className={finished ? 'timer-chip finished' : 'timer-chip'}
      title={state.label || 'Timer'}
      aria-label={`Timer: ${clock}. Open the live classroom screen.`}
      onClick={onOpen}
    >
      <b>{clock}</b>
      {state.label && <span data-label={state.label} />}
    </button>
  );
}
