import { useState } from 'react';
import { IPC } from '#shared/ipc/channels';
import { ChoiceField } from '../common/fields';
import { useLoad } from '../common/load';
import { Notice } from '../common/notice';
import { CountField } from '../common/number-fields';
import { Grouping, type GroupingRequest } from './grouping';
import type { ClassInView } from './view';

const SIZINGS = [
  { value: 'size', label: 'Students per group' },
  { value: 'count', label: 'Number of groups' },
] as const;
type Sizing = (typeof SIZINGS)[number]['value'];

const MOST = 200;

/** The settings for the next grouping. `Grouping` makes it and shows it. */
export function GroupMaker(view: ClassInView) {
  const { sectionId } = view;
  const [chosenMode, chooseMode] = useState<GroupingRequest['mode']>('random');
  const [sizing, chooseSizing] = useState<Sizing>('size');
  const [numbers, setNumbers] = useState({ size: 4, count: 4 });
  const [chosenSubject, chooseSubject] = useState('');

  const tagged = useLoad(IPC.groupsTaggedSubjects, { sectionId });
  const subjects = tagged.data?.subjects ?? [];
  const subject = subjects.find(({ id }) => id === chosenSubject) ?? subjects[0];
  // After a change of class, there may be no level tags to balance by.
  const mode = chosenMode === 'balanced' && !subject ? 'random' : chosenMode;

  const number = numbers[sizing];
  const request: GroupingRequest = {
    mode,
    ...(sizing === 'size' ? { groupSize: number } : { groupCount: number }),
    ...(mode === 'balanced' && { subjectId: subject?.id }),
  };
  return (
    <>
      {tagged.error && <Notice kind="error">{tagged.error}</Notice>}
      <div className="field-row">
        <ChoiceField
          id="group-mode"
          label="Mode"
          options={[
            { value: 'random', label: 'Random' },
            { value: 'minimize-repeats', label: 'Minimize repeats' },
            {
              value: 'balanced',
              label: subject ? 'Balanced by level' : 'Balanced (no level tags yet)',
              disabled: !subject,
            },
          ]}
          value={mode}
          onChange={chooseMode}
        />
        {mode === 'balanced' && subject && (
          <ChoiceField
            id="group-subject"
            label="Balance by"
            options={subjects.map(({ id, name }) => ({ value: id, label: `${name} levels` }))}
            value={subject.id}
            onChange={chooseSubject}
          />
        )}
        <ChoiceField
          id="group-sizing"
          label="Decide by"
          options={SIZINGS}
          value={sizing}
          onChange={chooseSizing}
        />
        <CountField
          // Group size and number of groups are two values, so React must not reuse the field of one for the other.
          key={sizing}
          id="group-number"
          label={sizing === 'size' ? 'Per group' : 'Groups'}
          max={30}
          value={number}
          onChange={(typed) => setNumbers({ ...numbers, [sizing]: typed })}
        />
      </div>
      <Grouping
        key={sectionId}
        {...view}
        request={request}
        refusal={
          Number.isInteger(number) && number <= MOST
            ? null
            : { sentence: `This needs a whole number from 1 to ${MOST}.`, focus: 'group-number' }
        }
      />
    </>
  );
}
