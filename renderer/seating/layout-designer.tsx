import { useState } from 'react';
import { IPC } from '#shared/ipc/channels';
import { type ItemKind, SEATS_PER_KIND, WIDTH_PER_KIND } from '#shared/seating/kinds';
import type { LayoutItem, LayoutRecord } from '#shared/seating/replies';
import type { Cell } from '#shared/seating/room';
import { useAskPanel } from '../common/ask-panel';
import { ReasonedButton, ReasonLineToolbar, RefusalHint } from '../common/buttons';
import { invokeMain } from '../common/client';
import { ChoiceField } from '../common/fields';
import { limitsOf } from '../common/limits';
import { usePress } from '../common/press';
import { type ComingItem, DesignedRoom, focusCell } from './designed-room';

const LABELS: [ItemKind, string][] = [
  ['desk', 'Single desk'],
  ['pair', 'Pair of desks'],
  ['table', 'Table'],
  ['teacher-desk', 'Teacher desk'],
  ['door', 'Door'],
  ['rug', 'Rug'],
  ['whiteboard', 'Whiteboard'],
];
const seatsOf = (kind: ItemKind) => {
  const count = SEATS_PER_KIND[kind];
  return count === 0 ? 'no seats' : count === 1 ? '1 seat' : `${count} seats`;
};
const LAYOUT_ITEM_KINDS = LABELS.map(([value, label]) => ({ value, label: `${label} (${seatsOf(value)})` }));

/** The highest column and row that the main process accepts. */
const FARTHEST = 64;

interface LayoutDesignerProps {
  layout: LayoutRecord;
  reload: () => Promise<void>;
}

/** Edits the furniture of a layout. New and moved furniture shows at once, while it is still being stored. */
export function LayoutDesigner({ layout, reload }: LayoutDesignerProps) {
  const layoutId = layout.id;
  const [kind, setKind] = useState<ItemKind>('desk');
  const [selectedId, select] = useState<string | null>(null);
  const [coming, setComing] = useState<readonly ComingItem[]>([]);
  const [movedTo, setMovedTo] = useState<ReadonlyMap<string, Cell>>(new Map());
  const { press, answerFor, busy, outcome } = usePress(reload);
  const { ask, panel } = useAskPanel();

  const items = layout.items.map((item) => ({ ...item, ...movedTo.get(item.id) }));
  const selected = items.find(({ id }) => id === selectedId);

  const put = async (cell: Cell) => {
    const item = { ...cell, kind, label: null, width: WIDTH_PER_KIND[kind], height: 1 };
    setComing((others) => [...others, item]);
    await press('room', () => invokeMain(IPC.seatingAddItem, { layoutId, kind, ...cell }));
    setComing((others) => others.filter((other) => other !== item));
  };
  const move = async (itemId: string, { col, row }: Cell) => {
    const cell = { col: Math.min(col, FARTHEST), row: Math.min(row, FARTHEST) };
    setMovedTo((others) => new Map(others).set(itemId, cell));
    await press('room', () => invokeMain(IPC.seatingMoveItem, { itemId, ...cell }));
    setMovedTo((others) =>
      others.get(itemId) === cell ? new Map([...others].filter(([id]) => id !== itemId)) : others,
    );
  };
  const rotate = ({ id: itemId, rotation }: LayoutItem) =>
    press('rotate', () =>
      invokeMain(IPC.seatingMoveItem, {
        itemId,
        rotation: ((rotation + 90) % 360) as LayoutItem['rotation'],
      }),
    );
  const remove = async (item: LayoutItem) => {
    select(item.id);
    const from = document.activeElement;
    if (!(await press('remove', () => invokeMain(IPC.seatingRemoveItem, { itemId: item.id })))) return;
    // Meanwhile the teacher may have selected other furniture, or moved the focus. Then both stay as they are.
    select((now) => (now === item.id ? null : now));
    if ([from, document.body].includes(document.activeElement)) focusCell(item);
  };
  const duplicate = () =>
    ask({
      aria: 'Copying this layout',
      title: `A copy of “${layout.name}”`,
      keeps:
        'The copy starts as the same room and changes on its own from there. Charts already drawn on the original stay on the original.',
      fields: [
        {
          id: 'ld-copy-name',
          label: 'What do you call the copy?',
          missing: 'a name',
          ...limitsOf(IPC.seatingDuplicateLayout, 'name'),
          example: 'Tables, turned for the projector',
        },
      ],
      confirm: 'Make the copy',
      run: async (typed) => {
        const name = typed['ld-copy-name'].trim();
        await invokeMain(IPC.seatingDuplicateLayout, { layoutId, name });
        await press('copy', async () => `Copied to “${name}”.`);
      },
    });

  return (
    <>
      <ReasonLineToolbar
        note={
          <>
            {layout.seats.length} seats · click an empty square to place, drag to move
            {outcome && (
              <>
                <br />
                <b>{outcome}</b>
              </>
            )}
          </>
        }
      >
        <ChoiceField
          id="ld-kind"
          label="Place"
          inline
          options={LAYOUT_ITEM_KINDS}
          value={kind}
          onChange={setKind}
        />
        <button type="button" className="btn" id="ld-copy" onClick={duplicate}>
          Duplicate layout…
        </button>
        {selected && (
          <>
            <ReasonedButton
              reason={null}
              busy={busy('rotate')}
              afterPress={answerFor('rotate')}
              onClick={() => rotate(selected)}
            >
              Rotate
            </ReasonedButton>
            <ReasonedButton
              reason={null}
              busy={busy('remove')}
              afterPress={answerFor('remove')}
              onClick={() => remove(selected)}
            >
              Delete
            </ReasonedButton>
          </>
        )}
      </ReasonLineToolbar>
      <RefusalHint sentence={answerFor('room')} />
      <DesignedRoom
        layout={{ ...layout, items }}
        coming={coming}
        selectedId={selectedId}
        onPut={put}
        onMove={move}
        onToggle={(itemId) => select(selectedId === itemId ? null : itemId)}
        onRemove={remove}
      />
      {panel}
    </>
  );
}
