import { Activity, type ReactNode } from 'react';
import { KeepUnsaved } from '../../common/keep-unsaved';
import { useCurrentPeriod } from '../current-period';
import { useOpened } from '../opened';
import { StudentProfile } from './student-profile';
import type { ProfileTab } from './tabs';

interface ProfileInPlaceProps {
  yearId: string;
  /** The tab that the profile opens with. */
  startAt?: ProfileTab['key'];
  /** The screen that is named on the button for going back: "← Back to support". */
  back?: string;
  /**
   * Returns the screen. A component inside the screen has to load its data: only then is the data loaded again when the
   * profile closes.
   */
  children: (openProfile: (studentId: string) => void) => ReactNode;
}

/** Shows a screen or, in its place, the profile of a child that was opened from it. */
export function ProfileInPlace({ children: screen, ...profile }: ProfileInPlaceProps) {
  const { opened: studentId, open, close } = useOpened();
  const { periodId } = useCurrentPeriod(profile.yearId);
  return (
    <>
      {/* While the screen is hidden, it keeps what was typed into it. */}
      <Activity mode={studentId ? 'hidden' : 'visible'}>{screen(open)}</Activity>
      <KeepUnsaved at={studentId ?? ''}>
        {studentId && (
          <div className="in-roster">
            <StudentProfile {...profile} studentId={studentId} periodId={periodId} onBack={close} />
          </div>
        )}
      </KeepUnsaved>
    </>
  );
}
