import { Activity, type ReactNode } from 'react';
import { ComesBack } from '../../common/comes-back';
import { useCurrentPeriod } from '../current-period';
import { useOpened } from '../opened';
import { StudentProfile } from './student-profile';
import type { ProfileTab } from './tabs';

interface ProfileInPlaceProps {
  yearId: string;
  /** The tab it opens at. */
  startAt?: ProfileTab['key'];
  /** Where the way back leads, as its button says it. */
  back?: string;
  /** The screen, as a component of its own: what it loads is loaded again when she comes back to it. */
  children: (openProfile: (studentId: string) => void) => ReactNode;
}

/** A screen from which the profile of a child opens in its place. */
export function ProfileInPlace({ children: screen, ...profile }: ProfileInPlaceProps) {
  const { opened: studentId, open, close } = useOpened();
  const { periodId } = useCurrentPeriod(profile.yearId);
  return (
    <>
      {/* Out of sight it keeps what was typed into it. */}
      <Activity mode={studentId ? 'hidden' : 'visible'}>{screen(open)}</Activity>
      <ComesBack at={studentId ?? ''}>
        {studentId && (
          <div className="in-roster">
            <StudentProfile {...profile} studentId={studentId} periodId={periodId} onBack={close} />
          </div>
        )}
      </ComesBack>
    </>
  );
}
