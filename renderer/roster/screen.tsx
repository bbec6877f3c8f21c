import './roster.css';
import { Activity, useState } from 'react';
import { useYearAndClass } from '../common/classes';
import { KeepUnsaved } from '../common/keep-unsaved';
import { ClassList } from './class-list';
import { useCurrentPeriod } from './current-period';
import { ImportStudents } from './import-students';
import { MergeRecords } from './merge-records';
import { useOpened } from './opened';
import { StudentProfile } from './profile/student-profile';

/** A merge or an import. It is shown in place of the class list. */
type Change = { what: 'merge'; survivorId: string; mergedId: string } | { what: 'import' };

/** Shows the class list or what was opened from it: a profile, a merge or an import. */
export function Roster() {
  const where = useYearAndClass();
  const yearId = where.year?.id;
  const { periodId, error } = useCurrentPeriod(yearId);
  const profile = useOpened();
  const [change, setChange] = useState<Change | null>(null);
  // A late answer can call this after the teacher has opened something else, which then stays open.
  const close = () => setChange((now) => (now === change ? null : now));

  return (
    <>
      {/* While the class list is hidden, it keeps what was typed into it. Shown again, it reloads its data. */}
      <Activity mode={profile.opened || change ? 'hidden' : 'visible'}>
        <ClassList
          where={where}
          loadError={where.error ?? error}
          onOpen={profile.open}
          onMerge={(survivorId, mergedId) => setChange({ what: 'merge', survivorId, mergedId })}
          onImport={() => setChange({ what: 'import' })}
        />
      </Activity>
      <KeepUnsaved at={profile.opened ?? ''}>
        {profile.opened && (
          <StudentProfile
            studentId={profile.opened}
            yearId={yearId}
            periodId={periodId}
            onBack={profile.close}
          />
        )}
      </KeepUnsaved>
      {change?.what === 'merge' && (
        <MergeRecords
          survivorId={change.survivorId}
          mergedId={change.mergedId}
          onDone={close}
          onCancel={close}
        />
      )}
      {change?.what === 'import' && where.year && where.chosen && (
        <ImportStudents yearId={where.year.id} sectionId={where.chosen.id} onDone={close} onCancel={close} />
      )}
    </>
  );
}
