import './roster.css';
import { Activity, useState } from 'react';
import { useYearAndClass } from '../common/classes';
import { ComesBack } from '../common/comes-back';
import { ClassList } from './class-list';
import { useCurrentPeriod } from './current-period';
import { ImportStudents } from './import-students';
import { MergeRecords } from './merge-records';
import { StudentProfile } from './profile/student-profile';

/** What stands in the place of the class list. */
type Opened =
  | { what: 'profile'; studentId: string }
  | { what: 'merge'; survivorId: string; mergedId: string }
  | { what: 'import' };

/** The class list, and what is opened from it. */
export function Roster() {
  const where = useYearAndClass();
  const yearId = where.year?.id;
  const { periodId, error } = useCurrentPeriod(yearId);
  const [opened, setOpened] = useState<Opened | null>(null);
  // An answer can come when she has opened something else.
  const close = () => setOpened((now) => (now === opened ? null : now));

  return (
    <>
      {/* Out of sight it keeps what was typed into it; back in sight it reads its lists again. */}
      <Activity mode={opened ? 'hidden' : 'visible'}>
        <ClassList
          where={where}
          loadError={where.error ?? error}
          onOpen={(studentId) => setOpened({ what: 'profile', studentId })}
          onMerge={(survivorId, mergedId) => setOpened({ what: 'merge', survivorId, mergedId })}
          onImport={() => setOpened({ what: 'import' })}
        />
      </Activity>
      <ComesBack at={opened?.what === 'profile' ? opened.studentId : ''}>
        {opened?.what === 'profile' && (
          <StudentProfile studentId={opened.studentId} yearId={yearId} periodId={periodId} onBack={close} />
        )}
      </ComesBack>
      {opened?.what === 'merge' && (
        <MergeRecords
          survivorId={opened.survivorId}
          mergedId={opened.mergedId}
          onDone={close}
          onCancel={close}
        />
      )}
      {opened?.what === 'import' && where.year && where.chosen && (
        <ImportStudents yearId={where.year.id} sectionId={where.chosen.id} onDone={close} onCancel={close} />
      )}
    </>
  );
}
