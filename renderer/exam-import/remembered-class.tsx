import { useState } from 'react';
import type { RememberedClass, RememberedList, RememberedMatch } from '#shared/exam-import/replies';
import {
  examClassHeading,
  rememberedAs,
  retiredOn,
  sharedInList,
  stillHolding,
  tiedTo,
} from '#shared/exam-import/sentences';
import { RefusalHint } from '../common/buttons';
import { StatusLine } from '../common/notice';
import { RecordRow } from '../common/record-row';
import { RetireForm } from './retire-form';

interface RememberedClassProps {
  examClass: RememberedClass;
  /**
   * The label of the button that retires a match, by `linkId`. A match says which child a student of the results files is.
   */
  openers: ReadonlyMap<string, string>;
  /** The message about the last match that was retired in this class. */
  notice: string | null;
  /** Called when the teacher opens the form to retire a match. */
  onRetiring: () => void;
  onDone: (sentence: string, now: RememberedList) => void;
}

export function RememberedClassMatches(props: RememberedClassProps) {
  const { examClass, openers, notice, onRetiring, onDone } = props;
  const { name, term, className, live, retired, shared } = examClass;
  const heading = examClassHeading(name, term);
  return (
    <div className="remembered">
      <h3>{heading}</h3>
      <p className="hint">{tiedTo(className)}</p>
      {shared.map(({ studentName, fileNames }) => (
        <RefusalHint key={fileNames.join()} sentence={sharedInList(studentName, fileNames)} />
      ))}
      <ul className="rows">
        {live.map((match) => (
          <LiveMatch
            key={match.linkId}
            {...{ match, heading, onRetiring, onDone }}
            opener={openers.get(match.linkId)}
          />
        ))}
      </ul>
      {notice && <StatusLine sentence={notice} />}
      {retired.length > 0 && (
        <>
          <h4>Retired — kept so the record can be read</h4>
          <ul className="rows">
            {retired.map((match) => (
              <RetiredMatch key={match.linkId} {...match} />
            ))}
          </ul>
        </>
      )}
    </div>
  );
}

interface LiveMatchProps extends Pick<RememberedClassProps, 'onRetiring' | 'onDone'> {
  match: RememberedMatch;
  heading: string;
  opener: string | undefined;
}

function LiveMatch({ match, heading, opener, onRetiring, onDone }: LiveMatchProps) {
  const [retiring, setRetiring] = useState(false);
  return (
    <RecordRow
      about={rememberedAs(match.fileName, match.studentName, match.matchedAt)}
      instead={
        retiring && (
          <RetireForm match={match} examClass={heading} onKeep={() => setRetiring(false)} onDone={onDone} />
        )
      }
    >
      <button
        type="button"
        className="link"
        onClick={() => {
          setRetiring(true);
          onRetiring();
        }}
      >
        {opener}
      </button>
    </RecordRow>
  );
}

function RetiredMatch({ fileName, studentName, retired, holding }: RememberedMatch) {
  return (
    <li>
      <div>
        {retired && <p>{retiredOn(fileName, studentName, retired.at, retired.reason)}</p>}
        {holding.length > 0 && <p className="hint">{stillHolding(studentName, holding)}</p>}
      </div>
    </li>
  );
}
