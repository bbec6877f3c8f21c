import { useMemo, useState } from 'react';
import { IPC } from '../../shared/ipc/channels';
import {
  buildCandidates,
  type ColumnMapping,
  committableCandidates,
  describeImportColumns,
  IMPORT_FIELD_LABELS,
  IMPORT_FIELDS,
  type ImportCandidate,
  parseCsv,
  parseNameList,
  suggestMapping,
  summarize,
} from '../../shared/roster/csv-import';
import { todayIso } from '../../shared/time';
import { ReasonedButton, ReasonLineToolbar } from '../common/buttons';
import { invokeMain } from '../common/client';
import { CheckField, ChoiceField, LongTextField, TextField } from '../common/fields';
import { useBorrowedFocus } from '../common/focus';
import { useLoad } from '../common/load';
import { Notice } from '../common/notice';
import { usePress } from '../common/press';
import { Segments } from '../common/tabs';
import { importRefusal, raggedRowsSentence } from './import-sentences';

type Mode = 'paste' | 'csv';

const MODES: { key: Mode; label: string }[] = [
  { key: 'paste', label: 'Paste a list' },
  { key: 'csv', label: 'Paste a CSV' },
];
const ROWS_SHOWN = 60;

interface ImportStudentsProps {
  yearId: string;
  sectionId: string;
  onDone: () => void;
  onCancel: () => void;
}

/** Reads a pasted class list, shows what it would add, and adds all of it or nothing. */
export function ImportStudents({ yearId, sectionId, onDone, onCancel }: ImportStudentsProps) {
  const known = useLoad(IPC.importExisting, {});
  const { press, answerFor, busy } = usePress<'add'>();
  const [mode, setMode] = useState<Mode>('paste');
  const [text, setText] = useState('');
  const [fileName, setFileName] = useState('');
  const [includeDuplicates, setIncludeDuplicates] = useState(false);
  /** The columns as the teacher chose them; null while she leaves them to the header. */
  const [chosenMapping, setChosenMapping] = useState<ColumnMapping | null>(null);
  useBorrowedFocus('import-text');

  const parsed = useMemo(() => (mode === 'csv' ? parseCsv(text) : parseNameList(text)), [mode, text]);
  const mapping = useMemo(
    () => chosenMapping ?? (mode === 'csv' ? suggestMapping(parsed.header) : { first_name: 0 }),
    [chosenMapping, mode, parsed],
  );
  const existing = known.data?.existing;
  const candidates = useMemo(
    () => buildCandidates({ parsed, mapping, existing: existing ?? [], splitSingleNameColumn: true }),
    [parsed, mapping, existing],
  );
  const summary = summarize(candidates, parsed, { includeDuplicates });

  const add = () =>
    press('add', async () => {
      await invokeMain(IPC.importCommit, {
        yearId,
        sectionId,
        sourceKind: mode,
        ...(fileName && { sourceLabel: fileName }),
        candidates: committableCandidates(candidates, { includeDuplicates }).map((row) => ({ ...row })),
        totalRows: parsed.rows.length,
        joinDate: todayIso(),
      });
      onDone();
    });

  return (
    <section className="stack" aria-label="Import students">
      <button type="button" className="link" onClick={onCancel}>
        ← Cancel
      </button>
      <h1>Import students</h1>
      {known.error && <Notice kind="error">{known.error}</Notice>}

      <section className="card form">
        <Segments label="What you paste" tabs={MODES} chosen={mode} onChoose={setMode} />
        <div className="wide-text">
          <LongTextField
            id="import-text"
            label={mode === 'csv' ? 'CSV, including its header row' : 'One name per line'}
            rows={10}
            value={text}
            onChange={setText}
            hint={
              mode === 'csv' ? (
                <>
                  Any of these columns, in any order, with a header row naming them:{' '}
                  <b>{describeImportColumns()}</b>. Orvane reads the header and shows you what it matched
                  before anything is added.
                </>
              ) : (
                <>
                  One name per line, first name then last. A line reads as <b>First Last</b> — no header row,
                  and no commas.
                </>
              )
            }
          />
        </div>
        {mode === 'csv' && (
          <TextField
            id="import-file"
            label="File name (optional, for your records)"
            value={fileName}
            onChange={setFileName}
          />
        )}
      </section>

      {mode === 'csv' && parsed.header.length > 0 && (
        <ColumnChoices header={parsed.header} mapping={mapping} onChange={setChosenMapping} />
      )}

      {parsed.rows.length > 0 && (
        <section className="card form preview">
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
                onChange={setIncludeDuplicates}
              />
              <p className="hint">
                Off by default. If you add them and they turn out to be the same child, you can merge the two
                records later.
              </p>
            </div>
          )}
          <ul className="rows">
            {candidates.slice(0, ROWS_SHOWN).map((candidate) => (
              <Candidate key={candidate.line} candidate={candidate} />
            ))}
          </ul>
          {candidates.length > ROWS_SHOWN && <p>…and {candidates.length - ROWS_SHOWN} more.</p>}
          <ReasonLineToolbar>
            <ReasonedButton
              className="btn main"
              reason={importRefusal(summary)}
              busy={busy()}
              afterPress={answerFor('add')}
              onClick={add}
            >
              {busy()
                ? 'Adding…'
                : `Add ${summary.importable} ${summary.importable === 1 ? 'student' : 'students'}`}
            </ReasonedButton>
            <button type="button" className="btn" onClick={onCancel}>
              Cancel
            </button>
          </ReasonLineToolbar>
          {summary.blocked > 0 && (
            <p className="hint">
              Fix the rows with problems first. Orvane adds all of them or none of them, so you never end up
              with half a class list.
            </p>
          )}
        </section>
      )}
    </section>
  );
}

const NOT_IMPORTED = '— not imported —';

interface ColumnChoicesProps {
  header: string[];
  mapping: ColumnMapping;
  onChange: (mapping: ColumnMapping) => void;
}

function ColumnChoices({ header, mapping, onChange }: ColumnChoicesProps) {
  const columns = header.map((title, index) => ({
    value: String(index),
    label: title || `Column ${index + 1}`,
  }));
  return (
    <section className="card">
      <h2>Which column is which?</h2>
      <p className="hint">
        Orvane has guessed from your header row. Check it — a wrong column here means a wrong import.
      </p>
      <div className="columns">
        {IMPORT_FIELDS.map((field) => (
          <ChoiceField
            key={field}
            id={`column-${field}`}
            label={IMPORT_FIELD_LABELS[field]}
            choose={NOT_IMPORTED}
            options={columns}
            value={mapping[field] === undefined ? '' : String(mapping[field])}
            onChange={(column: string) => {
              const { [field]: _, ...others } = mapping;
              onChange(column === '' ? others : { ...others, [field]: Number(column) });
            }}
          />
        ))}
      </div>
    </section>
  );
}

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
        {/* Only the last name is bold, so that a name parted in the wrong place shows. */}
        {last_name ? first_name : <b>{first_name}</b>} <b>{last_name}</b>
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
        {duplicateOf.map(({ label }) => (
          <p className="hint" key={label}>
            possible duplicate — {label}
          </p>
        ))}
      </div>
      <span className="hint">line {line}</span>
    </li>
  );
}
