import { memo } from 'react';
import type { ImportCandidate } from '#shared/roster/csv-import';
import { CheckField } from '../common/fields';
import { Notice } from '../common/notice';
import { type PastedList, raggedRowsSentence, rowsToShow } from './pasted-list';

const ROWS_SHOWN = 60;

interface ImportPreviewProps {
  list: PastedList;
  includeDuplicates: boolean;
  onIncludeDuplicates: (include: boolean) => void;
}

/**
 * Shows row by row what a pasted list would add. Memoized, so that it renders again only after the list has been read again.
 */
export const ImportPreview = memo(function ImportPreview({
  list: { summary, candidates },
  includeDuplicates,
  onIncludeDuplicates,
}: ImportPreviewProps) {
  return (
    <>
      <h2>Preview</h2>
      {summary.raggedRows.length > 0 && (
        <Notice kind="error">{raggedRowsSentence(summary.raggedRows)}</Notice>
      )}
      <dl className="counts">
        <Count label="Rows found" count={summary.total} />
        <Count label="Will be added" count={summary.importable} />
        {summary.blocked > 0 && <Count label="Have problems" count={summary.blocked} problem />}
        {summary.withDuplicates > 0 && (
          <Count label="Look like existing students" count={summary.withDuplicates} />
        )}
      </dl>
      {summary.withDuplicates > 0 && (
        <div>
          <CheckField
            label="Add the possible duplicates too"
            checked={includeDuplicates}
            onChange={onIncludeDuplicates}
          />
          <p className="hint">
            Off by default. If you add them and they turn out to be the same child, you can merge the two
            records later.
          </p>
        </div>
      )}
      <ul className="rows">
        {rowsToShow(candidates, ROWS_SHOWN).map((candidate) => (
          <Candidate key={candidate.line} candidate={candidate} />
        ))}
      </ul>
      {candidates.length > ROWS_SHOWN && <p>…and {candidates.length - ROWS_SHOWN} more.</p>}
    </>
  );
});

function Count({ label, count, problem }: { label: string; count: number; problem?: boolean }) {
  return (
    <div className={problem ? 'problem' : undefined}>
      <dt>{label}</dt>
      <dd>{count}</dd>
    </div>
  );
}

function Candidate({ candidate }: { candidate: ImportCandidate }) {
  const { line, first_name, last_name, date_of_birth, errors, warnings, duplicateOf } = candidate;
  return (
    <li>
      <div>
        {/* Only the last name is bold, so that the teacher sees if a name was split in the wrong place. */}
        <bdi>
          {last_name ? first_name : <b>{first_name}</b>} <b>{last_name}</b>
        </bdi>
        {date_of_birth && ` · ${date_of_birth}`}
        {errors.map((error) => (
          <p className="wrong" key={error}>
            {error}
          </p>
        ))}
        {warnings.map((warning) => (
          <p className="hint" key={warning}>
            {warning}
          </p>
        ))}
        {duplicateOf.map(({ studentId, label }) => (
          <p className="hint" key={studentId}>
            possible duplicate — {label}
          </p>
        ))}
      </div>
      <span className="hint">line {line}</span>
    </li>
  );
}
