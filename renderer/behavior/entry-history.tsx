import { UNASSIGNED_LABEL } from '#shared/behavior/patterns';
import { type PeerRosterEntry, renderPeerReferences } from '#shared/behavior/peer-refs';
import type { BehaviorEntry, BehaviorFields, FieldRevision, TextVersion } from '#shared/behavior/replies';
import { occurredText, severityWord } from '#shared/behavior/words';
import { IPC } from '#shared/ipc/channels';
import { invokeMain } from '../common/client';

/** All versions of an entry's texts, and the corrections of its other fields. */
export type EntryHistory = Awaited<ReturnType<typeof historyOf>>;

export async function historyOf({ id: entryId, year_id: yearId, kind }: BehaviorEntry, studentId: string) {
  const [narrative, action, note, { revisions }, { categories }, { sections }] = await Promise.all([
    invokeMain(IPC.behaviorTextHistory, { entryId, field: 'narrative' }),
    invokeMain(IPC.behaviorTextHistory, { entryId, field: 'action' }),
    invokeMain(IPC.behaviorInvolvementHistory, { entryId, studentId }),
    invokeMain(IPC.behaviorRevisions, { entryId }),
    invokeMain(IPC.behaviorCategories, { yearId, kind }),
    invokeMain(IPC.sectionList, { yearId }),
  ]);
  const names = new Map([...categories, ...sections].map(({ id, name }) => [id, name]));
  return {
    narrative: narrative.versions,
    action: action.versions,
    note: note.versions,
    corrections: revisions.map((revision) => ({ ...revision, changes: changesOf(revision, names) })),
  };
}

type Names = ReadonlyMap<string, string>;
const REMOVED = 'one that was removed';

const FIELDS: [
  keyof BehaviorFields,
  label: string,
  words: (value: string, names: Names) => string,
  none: string,
][] = [
  ['occurred_at', 'When it happened', occurredText, ''],
  ['category_id', 'Category', (id, names) => names.get(id) ?? REMOVED, 'Uncategorised'],
  ['severity', 'Severity', severityWord, 'none'],
  ['location', 'Location', (location) => location, 'none'],
  ['section_id', 'Class context', (id, names) => names.get(id) ?? REMOVED, UNASSIGNED_LABEL],
];

const changesOf = ({ before, after }: FieldRevision, names: Names): string[] =>
  FIELDS.filter(([field]) => before[field] !== after[field]).map(([field, label, words, none]) => {
    const [was, is] = [before[field], after[field]].map((value) => (value ? words(value, names) : none));
    return `${label}: ${was} → ${is}`;
  });

interface HistoryProps {
  history: EntryHistory;
  /** Whether any part of the entry was corrected. */
  edited: boolean;
  roster: readonly PeerRosterEntry[];
  onClose: () => void;
}

export function HistoryPanel({ history, edited, roster, onClose }: HistoryProps) {
  const { narrative, action, note, corrections } = history;
  return (
    <div className="opened versions">
      <Versions
        of="What happened"
        versions={narrative}
        roster={roster}
        unedited={
          edited
            ? 'This text is as it was first written. Other parts of the entry were corrected.'
            : 'Not edited since it was written.'
        }
      />
      {action.length > 1 && <Versions of="Action taken" versions={action} roster={roster} />}
      {note.length > 1 && <Versions of="This student’s part in it" versions={note} roster={roster} />}
      {corrections.length > 0 && <b>Corrections</b>}
      {corrections.map(({ changed_at, changes, note: why }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: two of them can be of one second, and none ever goes.
        <p className="hint words" key={index}>
          {`${occurredText(changed_at)} — ${[...changes, ...(why ? [`“${why}”`] : [])].join(' · ')}`}
        </p>
      ))}
      <button type="button" className="link" onClick={onClose}>
        close
      </button>
    </div>
  );
}

interface VersionsProps {
  of: string;
  versions: readonly TextVersion[];
  roster: readonly PeerRosterEntry[];
  /** Shown if the text has only one version. */
  unedited?: string;
}

function Versions({ of, versions, roster, unedited }: VersionsProps) {
  return (
    <>
      <b>{`${of} — every version`}</b>
      {versions.length <= 1 && <p className="hint">{unedited}</p>}
      {versions.length > 1 &&
        versions.map(({ version, created_at, body }) => (
          <p className="hint words" key={version}>
            {`v${version} · ${occurredText(created_at)} — ${renderPeerReferences(body, { roster, style: 'initials' })}`}
          </p>
        ))}
    </>
  );
}
