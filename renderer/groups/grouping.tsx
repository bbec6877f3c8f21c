import { useState } from 'react';
import type { PairConstraint } from '#shared/groups/replies';
import { IPC } from '#shared/ipc/channels';
import type { Payload } from '#shared/ipc/contract';
import { counted } from '#shared/text/sentence';
import { useAskPanel } from '../common/ask-panel';
import { ReasonedButton, ReasonLineToolbar, RefusalHint } from '../common/buttons';
import { invokeMain } from '../common/client';
import { DocumentExit } from '../common/document-exit';
import { limitsOf } from '../common/limits';
import { useLoad } from '../common/load';
import type { FormRefusal } from '../common/missing-fields';
import { Notice, StatusLine } from '../common/notice';
import { usePress } from '../common/press';
import { ProjectorOverlay } from '../common/projector-overlay';
import { stillTogether, useArrangement } from './arrangement';
import { GroupBoard } from './group-board';
import type { ClassInView } from './view';

export type GroupingRequest = Omit<Payload<'groups:generate'>, 'yearId' | 'sectionId' | 'date'>;

interface GroupingProps extends ClassInView {
  request: GroupingRequest;
  /** Why a grouping cannot be made with the current settings, or null. */
  refusal: FormRefusal | null;
}

/** Makes a grouping and shows it. It can then be changed, saved, projected and printed. */
export function Grouping({ yearId, sectionId, date, roster, nameOf, request, refusal }: GroupingProps) {
  const { set, show, move } = useArrangement(roster);
  const [toKeepApart, setToKeepApart] = useState<PairConstraint[]>([]);
  const [notice, setNotice] = useState<string | null>(null);
  const [onTheWall, setOnTheWall] = useState(false);
  const saved = useLoad(IPC.groupsSets, { sectionId, namedOnly: true, limit: 20 });
  const { press, answerFor, busy } = usePress();
  const { ask, panel } = useAskPanel(saved.reload);

  const generate = () =>
    press('generate', async () => {
      setNotice(null);
      const made = await invokeMain(IPC.groupsGenerate, { yearId, sectionId, date, ...request });
      show(made.set);
      setToKeepApart(made.unsatisfied);
    });
  const open = (groupSetId: string) =>
    press(groupSetId, async () => {
      show((await invokeMain(IPC.groupsSet, { groupSetId })).set);
      setToKeepApart([]);
    });
  const keep = (groupSetId: string) =>
    ask({
      aria: 'Naming this grouping',
      title: 'Keep this arrangement',
      keeps:
        'A named grouping comes back later, and the group maker remembers who has already worked together when it makes the next one.',
      fields: [
        {
          id: 'grouping-name',
          label: 'What do you call this grouping?',
          missing: 'a name',
          ...limitsOf(IPC.groupsName, 'name'),
          example: 'Book clubs',
        },
      ],
      confirm: 'Keep it under that name',
      run: async (typed) => {
        const name = typed['grouping-name'].trim();
        await invokeMain(IPC.groupsName, { groupSetId, name });
        const { set: named } = await invokeMain(IPC.groupsSet, { groupSetId });
        show(named);
        setNotice(`Saved as “${name}”.`);
      },
    });

  const memberName = ({ id, goesBy }: { id: string; goesBy: string }) => nameOf(id) ?? goesBy;
  const together = set ? stillTogether(set, toKeepApart) : [];
  const generating = busy('generate');
  return (
    <>
      <ReasonLineToolbar
        note={`${roster.filter(({ present }) => present).length} of ${roster.length} here today`}
      >
        <ReasonedButton
          className="btn main"
          reason={refusal?.sentence ?? null}
          focusOnRefusal={refusal?.focus}
          busy={generating}
          afterPress={answerFor('generate')}
          onClick={generate}
        >
          Generate
        </ReasonedButton>
        <ReasonedButton
          reason={
            set ? null : 'Generate the groups first, then this saves the arrangement you are looking at.'
          }
          waitsForPress
          busy={generating}
          onClick={() => set && keep(set.id)}
        >
          Save this grouping…
        </ReasonedButton>
        <ReasonedButton
          reason={set ? null : 'Generate the groups first and there is something to put on the wall.'}
          waitsForPress
          onClick={() => setOnTheWall(true)}
        >
          Project
        </ReasonedButton>
        <DocumentExit
          what="the groups"
          templateId="group-print"
          params={() => set && { groupSetId: set.id }}
          reason={set ? null : 'Generate the groups first and there is something to save or print.'}
          waitsForPress
          busy={generating}
          onDelivered={setNotice}
        />
      </ReasonLineToolbar>
      <StatusLine sentence={notice} />
      {together.length > 0 && (
        <Notice kind="warn">
          <b>Could not keep everyone apart.</b>{' '}
          {together.map(({ a, b }) => `${nameOf(a) ?? '—'} and ${nameOf(b) ?? '—'}`).join(' · ')}. The groups
          below are usable, but those pairs are together — you may want more, smaller groups.
        </Notice>
      )}
      {set && (
        <GroupBoard
          key={set.id}
          set={set}
          roster={roster}
          nameOf={memberName}
          onMove={(studentId, to) => void press('move', () => move(studentId, to))}
          refused={answerFor('move')}
        />
      )}
      {saved.error && <Notice kind="error">{saved.error}</Notice>}
      {saved.data && saved.data.sets.length > 0 && (
        <section className="card">
          <h2>Saved groupings</h2>
          <ul className="rows">
            {saved.data.sets.map(({ id, name, groupCount, memberCount, generatedOn }) => (
              <li key={id}>
                <div>
                  <button type="button" className="link" onClick={() => open(id)}>
                    {name}
                  </button>
                  <RefusalHint sentence={answerFor(id)} />
                </div>
                <span className="hint">
                  {counted(groupCount, 'group', 'groups')} · {counted(memberCount, 'student', 'students')} ·{' '}
                  {generatedOn}
                </span>
              </li>
            ))}
          </ul>
        </section>
      )}
      {panel}
      {onTheWall && set && (
        <ProjectorOverlay
          title={set.name ?? 'Groups'}
          subtitle={`${counted(set.groupCount, 'group', 'groups')} · ${set.generatedOn}`}
          columns={set.groups.map(({ id, label, members }) => ({
            key: id,
            label,
            names: members.map(memberName),
          }))}
          onClose={() => setOnTheWall(false)}
        />
      )}
    </>
  );
}
