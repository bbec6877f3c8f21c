import { useState } from 'react';
import { BEHAVIOR_SEVERITIES, type BehaviorKind, type BehaviorSeverity } from '#shared/behavior/kinds';
import { UNASSIGNED_LABEL } from '#shared/behavior/patterns';
import type { PlainNameReport } from '#shared/behavior/replies';
import { BEHAVIOR_SEVERITY_WORDS } from '#shared/behavior/words';
import { IPC } from '#shared/ipc/channels';
import { RefusalHint } from '../common/buttons';
import { invokeMain } from '../common/client';
import { useDraft, whereTyped } from '../common/draft';
import { CHOOSE, ChoiceField, PickOne, TextField } from '../common/fields';
import { focusById } from '../common/focus';
import type { LoggerStart } from '../common/frame';
import { limitsOf } from '../common/limits';
import { useLoad } from '../common/load';
import { Notice } from '../common/notice';
import { Panel } from '../common/panel';
import { errorMessage } from '../common/press';
import type { FormRefusal } from '../common/refusal';
import { StudentSearch } from '../common/student-search';
import './behavior.css';
import { Capture } from './capture';
import { ChosenChild, type Involved } from './chosen-child';
import { MentionField } from './mention-field';
import { useOnce } from './once';
import { DRAFT_NAMES, PeerNamePrompt } from './peer-name-prompt';

interface BehaviorCaptureProps extends LoggerStart {
  yearId: string | null;
  onClose: () => void;
  onSaved?: (entryId: string) => void;
}

const KINDS: { value: BehaviorKind; label: string }[] = [
  { value: 'incident', label: 'Incident' },
  { value: 'positive', label: 'Recognition or praise' },
];

export const SEVERITIES = BEHAVIOR_SEVERITIES.map((value) => ({
  value,
  label: BEHAVIOR_SEVERITY_WORDS[value],
}));

const SEARCH = 'log-students';

/** Logs one incident or one recognition, as happening now. */
export function BehaviorCapture({ yearId, student, narrative = '', onClose, onSaved }: BehaviorCaptureProps) {
  const inYear = yearId ? { yearId } : null;
  const { draft, field, change } = useDraft('log', {
    kind: 'incident' as BehaviorKind,
    categoryId: '',
    severity: '' as BehaviorSeverity | '',
    location: '',
    sectionId: '',
    narrative,
    actionTaken: '',
  });
  const [involved, setInvolved] = useState<Involved[]>(
    student ? [{ student, note: '', contacted: false }] : [],
  );
  const [search, setSearch] = useState('');
  const categories = useLoad(IPC.behaviorCategories, inYear && { ...inYear, kind: draft.kind });
  const classes = useLoad(IPC.sectionList, inYear).data?.sections ?? [];
  const roster = useLoad(IPC.behaviorPeerRoster, inYear).data?.roster ?? [];
  const offered = categories.data?.categories ?? [];
  // One of the other kind does not come along.
  const categoryId = offered.find(({ id }) => id === draft.categoryId)?.id;

  const { once, running } = useOnce();
  const [reports, setReports] = useState<PlainNameReport[] | null>(null);
  const [failed, setFailed] = useState<string | null>(null);
  const [startAt, setStartAt] = useState(student ? field('categoryId').id : SEARCH);

  const save = (acceptUnresolved: boolean) =>
    once(async () => {
      setFailed(null);
      const { kind, severity, sectionId, location } = draft;
      const reply = await invokeMain(IPC.behaviorCreate, {
        entry: {
          yearId: yearId ?? '',
          kind,
          ...(categoryId && { categoryId }),
          ...(kind === 'incident' && severity && { severity }),
          ...whereTyped({ location }),
          sectionId: sectionId || null,
          ...(draft.narrative.trim() && { narrative: draft.narrative }),
          ...(draft.actionTaken.trim() && { actionTaken: draft.actionTaken }),
          students: involved.map(({ student: { id }, note, contacted }) => ({
            studentId: id,
            ...(note.trim() && { involvementNote: note }),
            ...(contacted && { parentContacted: true }),
          })),
          ...(acceptUnresolved && { acceptUnresolved }),
        },
      });
      if (reply.needsConversion) {
        setReports(reply.reports);
        return false;
      }
      onSaved?.(reply.entry.id);
      onClose();
      return true;
    });

  if (reports)
    return (
      <Capture>
        <PeerNamePrompt
          reports={reports}
          roster={roster}
          onConvert={() => {
            if (reports[0]) setStartAt(fieldOf(reports[0]));
            setReports(null);
          }}
          onSaveAnyway={() =>
            save(true).catch((failure) => {
              setFailed(errorMessage(failure));
              throw failure;
            })
          }
        />
      </Capture>
    );

  const chosenIds = involved.map((each) => each.student.id);
  const changeInvolved = (at: number, changes: Partial<Involved>) =>
    setInvolved((all) => all.map((each, index) => (index === at ? { ...each, ...changes } : each)));
  const typed = [draft.narrative, draft.actionTaken, draft.location, ...involved.map(({ note }) => note)];

  return (
    <Capture className="logger">
      <Panel
        label="Behavior entry"
        heading={draft.kind === 'positive' ? 'Recognition' : 'Incident'}
        startAt={startAt}
        refusal={refusalOf(yearId, involved.length, draft)}
        confirm={running ? 'Saving…' : 'Save (Ctrl+Enter)'}
        onConfirm={() => save(false)}
        cancel="Cancel (Esc)"
        onCancel={onClose}
        changed={typed.some((text) => text.trim() !== '')}
      >
        {!yearId && <Notice kind="warn">Add a school year before logging behavior.</Notice>}
        <div className="facts-and-words">
          <div className="form">
            <PickOne
              label="What it was"
              unseen
              options={KINDS}
              value={draft.kind}
              onChange={(kind) => change({ kind })}
            />
            <ChoiceField
              label="Category"
              {...field('categoryId')}
              value={categoryId ?? ''}
              choose="Uncategorised"
              options={offered.map(({ id, name }) => ({ value: id, label: name }))}
            />
            {draft.kind === 'incident' && (
              <ChoiceField label="Severity" {...field('severity')} choose={CHOOSE} options={SEVERITIES} />
            )}
            <TextField
              label="Location"
              hint="Example: hallway, cafeteria, Room 12"
              {...limitsOf(IPC.behaviorCreate, 'entry', 'location')}
              {...field('location')}
            />
            <ChoiceField
              label="Class context"
              {...field('sectionId')}
              choose={UNASSIGNED_LABEL}
              options={classes.map(({ id, name }) => ({ value: id, label: name }))}
            />
          </div>
          <div className="form">
            <StudentSearch
              id={SEARCH}
              label="Students involved"
              text={search}
              onType={setSearch}
              onPick={(found, _, typedOn) => {
                setSearch(typedOn);
                if (!chosenIds.includes(found.id))
                  setInvolved([...involved, { student: found, note: '', contacted: false }]);
              }}
            />
            {involved.length === 0 && <p className="hint">An entry needs at least one student.</p>}
            {involved.map((each, at) => (
              <ChosenChild
                key={each.student.id}
                {...each}
                roster={roster}
                onChange={(changes) => changeInvolved(at, changes)}
                onRemove={() => {
                  setInvolved(involved.toSpliced(at, 1));
                  focusById(SEARCH);
                }}
              />
            ))}
            <MentionField
              label="What happened"
              {...limitsOf(IPC.behaviorCreate, 'entry', 'narrative')}
              {...field('narrative')}
              roster={roster}
              without={chosenIds}
            />
            <MentionField
              label="Action taken"
              rows={2}
              {...limitsOf(IPC.behaviorCreate, 'entry', 'actionTaken')}
              {...field('actionTaken')}
              roster={roster}
              without={chosenIds}
            />
          </div>
        </div>
        <p className="hint">
          Logged as happening now. If it happened earlier, open the entry and change the time — the change is
          kept alongside the original.
        </p>
        <RefusalHint sentence={failed} />
      </Panel>
    </Capture>
  );
}

/** Where a name in plain words stands. */
const fieldOf = ({ field, ownerStudentId }: PlainNameReport) =>
  ['log', DRAFT_NAMES[field], ownerStudentId].filter(Boolean).join('-');

function refusalOf(
  yearId: string | null,
  children: number,
  { kind, severity }: { kind: BehaviorKind; severity: string },
): FormRefusal | null {
  if (!yearId)
    return {
      sentence:
        'A behavior entry is filed against a school year, and there is not one yet. Add it on the Year & classes screen.',
    };
  if (children === 0)
    return { sentence: 'Choose who this is about first — an entry belongs to a child.', focus: SEARCH };
  if (kind === 'incident' && !severity)
    return {
      sentence:
        'Say how serious it was. That is your judgement about what happened, not something a form can pick for you.',
      focus: 'log-severity',
    };
  return null;
}
