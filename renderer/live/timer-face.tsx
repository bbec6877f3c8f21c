import { FACE_SIGNS, faceFor, visualFor } from '#shared/live/timer';
import type { GradeProfile } from '#shared/year/classes';
import type { TimerHandle } from './timer';

/** The disc never disappears completely. */
const SMALLEST_DISC = 0.05;

/** Shows the timer on the teacher's screen: a disc for the youngest children, and digits for all others. */
export function TimerFace({ timer, profile }: { timer: TimerHandle; profile: GradeProfile }) {
  const { state, clock, fraction, finished } = timer;
  const countdown = state.mode === 'countdown';
  return (
    <div className={finished ? 'timer-face finished' : 'timer-face'}>
      {countdown && visualFor(profile) === 'disc' ? (
        <div className="disc">
          <div role="img" aria-label={clock} style={{ scale: Math.max(SMALLEST_DISC, fraction) }} />
          <span aria-hidden="true">{FACE_SIGNS[faceFor(fraction)]}</span>
        </div>
      ) : (
        <>
          <p className="clock">{clock}</p>
          {countdown && (
            <div className="gone">
              <span style={{ width: `${(1 - fraction) * 100}%` }} />
            </div>
          )}
        </>
      )}
    </div>
  );
}
