import { memo } from 'react';
import type { UseFile } from '#shared/exam-import/plan';
import { Disclosure } from '../common/disclosure';
import { CheckField } from '../common/fields';
import type { PreviewGroup, PreviewItem } from './preview-groups';

interface WhatWillHappenProps {
  groups: readonly PreviewGroup[];
  onChoose: (choice: UseFile, ticked: boolean) => void;
}

/** Memoized, since a term of exams has thousands of lines. Leaves out the group "older", which is at the top of the page. */
export const WhatWillHappen = memo(function WhatWillHappen({ groups, onChoose }: WhatWillHappenProps) {
  return groups.map(({ id, heading, items }) => {
    const lines = <Lines items={items} onChoose={onChoose} />;
    if (id === 'older') return null;
    if (id === 'unchanged') {
      return (
        <Disclosure key={id} title={`${heading} — ${items.length}`}>
          {lines}
        </Disclosure>
      );
    }
    return (
      <div key={id}>
        <h3>{heading}</h3>
        {lines}
      </div>
    );
  });
});

function Lines({ items, onChoose }: { items: PreviewItem[]; onChoose: WhatWillHappenProps['onChoose'] }) {
  const toDecide = items.some(({ choice }) => choice);
  return (
    <ul className={toDecide ? 'rows' : 'outcomes'}>
      {items.map(({ key, text, choice }) => (
        <li key={key}>
          <div>{text}</div>
          {choice && (
            <CheckField
              label={choice.label}
              checked={choice.chosen}
              onChange={(ticked) => onChoose(choice.decision, ticked)}
            />
          )}
        </li>
      ))}
    </ul>
  );
}
