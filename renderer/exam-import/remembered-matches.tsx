import './exam-import.css';
import { useState } from 'react';
import type { RememberedList } from '#shared/exam-import/replies';
import {
  NOTHING_REMEMBERED_YET,
  REMEMBERED_HEADING,
  REMEMBERED_HINT,
  REMEMBERED_WILL_SHOW,
} from '#shared/exam-import/sentences';
import { IPC } from '#shared/ipc/channels';
import { EmptyState } from '../common/empty-state';
import { useLoad } from '../common/load';
import { Notice } from '../common/notice';
import { type Opening, useExamImport } from './door';
import { RememberedClassMatches } from './remembered-class';
import { retireButtonLabels } from './retire-labels';

/** Lists which child each student of the results files is, as the teacher has said. She can retire a wrong match here. */
export function RememberedMatches({ onOpened }: Opening) {
  const { data, error } = useLoad(IPC.examRememberedList);
  const [newer, setNewer] = useState<RememberedList>();
  const [notice, setNotice] = useState<{ examClassId: string; sentence: string } | null>(null);
  const { open, ...button } = useExamImport(onOpened);

  const list = newer ?? data;
  const openers = list ? retireButtonLabels(list) : new Map<string, string>();
  return (
    <section className="card stack">
      <div>
        <h2>{REMEMBERED_HEADING}</h2>
        <p className="hint">{REMEMBERED_HINT}</p>
      </div>
      {error !== null && <Notice kind="error">{error}</Notice>}
      {list?.classes.length === 0 && (
        <EmptyState
          kind="not-set-up"
          message={NOTHING_REMEMBERED_YET}
          whatItWillShow={REMEMBERED_WILL_SHOW}
          action={{ label: 'Bring in a results file…', onClick: open, ...button }}
        />
      )}
      {list?.classes.map((examClass) => (
        <RememberedClassMatches
          key={examClass.examClassId}
          examClass={examClass}
          openers={openers}
          notice={notice?.examClassId === examClass.examClassId ? notice.sentence : null}
          onRetiring={() => setNotice(null)}
          onDone={(sentence, now) => {
            setNewer(now);
            setNotice({ examClassId: examClass.examClassId, sentence });
          }}
        />
      ))}
    </section>
  );
}
