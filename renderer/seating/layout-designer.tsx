import { ArrowUp } from 'lucide-react';
import { type KeyboardEvent, useState } from 'react';
import { IPC } from '#shared/ipc/channels';
import { type ItemKind, SEATS_PER_KIND, WIDTH_PER_KIND } from '#shared/seating/kinds';
import type { LayoutItem, LayoutRecord } from '#shared/seating/replies';
import { type Block, type Cell, captionOf, isForSitting, roomSize } from '#shared/seating/room';
import { useAskPanel } from '../common/ask-panel';
import { ReasonedButton, ReasonLineToolbar, RefusalHint } from '../common/buttons';
import { invokeMain } from '../common/client';
import { ChoiceField } from '../common/fields';
import { limitsOf } from '../common/limits';
import { cellByArrow, useMoving } from '../common/moving';
import { usePress } from '../common/press';
import { areaOf, Room } from '../common/room';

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

/** The last column and row that a position can name. */
const FARTHEST = 64;

const covers = ({ col, row, width, height }: Block, cell: Cell) =>
  cell.col >= col && cell.col < col + width && cell.row >= row && cell.row < row + height;
const idOf = ({ col, row }: Cell) => `cell-${col}-${row}`;
const focusCell = (cell: Cell) => document.getElementById(idOf(cell))?.focus();

interface LayoutDesignerProps {
  layout: LayoutRecord;
  reload: () => Promise<void>;
}

/** The room itself. What is put or moved shows at once, and main hears of it meanwhile. */
export function LayoutDesigner({ layout, reload }: LayoutDesignerProps) {
  const layoutId = layout.id;
  const [kind, setKind] = useState<ItemKind>('desk');
  const [selectedId, select] = useState<string | null>(null);
  const [coming, setComing] = useState<readonly LayoutItem[]>([]);
  const [movedTo, setMovedTo] = useState<ReadonlyMap<string, Cell>>(new Map());
  const { press, answerFor, busy, outcome } = usePress(reload);
  const { ask, panel } = useAskPanel(reload);

  const items = [...layout.items.map((item) => ({ ...item, ...movedTo.get(item.id) })), ...coming];
  const room = { ...layout, items, seats: [] };
  const { cols, rows } = roomSize(room);
  const selected = items.find(({ id }) => id === selectedId);
  const itemOn = (cell: Cell) => items.find((item) => covers(item, cell));
  const toggle = (itemId: string) => select(selectedId === itemId ? null : itemId);

  const put = async (cell: Cell) => {
    const covering = itemOn(cell);
    if (covering) return toggle(covering.id);
    const item: LayoutItem = {
      ...{ ...cell, kind, id: idOf(cell), width: WIDTH_PER_KIND[kind], height: 1 },
      ...{ label: null, rotation: 0, sort: 0 },
    };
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
    if (!(await press('remove', () => invokeMain(IPC.seatingRemoveItem, { itemId: item.id })))) return;
    select(null);
    focusCell(item);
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

  const moving = useMoving<Cell>((itemId, cell) => void move(itemId, cell));

  // One stop for the Tab key; from there the arrow keys go on, over whatever stands in the way.
  const [lastCell, setLastCell] = useState<Cell>({ col: 0, row: 0 });
  const onCellKey = (event: KeyboardEvent, from: Cell) => {
    let to = cellByArrow(event.key, from);
    if (!to) return;
    event.preventDefault();
    event.stopPropagation();
    while (to && itemOn(to)) {
      const next = cellByArrow(event.key, to);
      to = next && idOf(next) !== idOf(to) ? next : null;
    }
    if (to) focusCell(to);
  };
  const onItemKey = (event: KeyboardEvent, item: LayoutItem) => {
    const to = cellByArrow(event.key, item);
    if (to) void move(item.id, to);
    else if (event.key === 'Delete') void remove(item);
    else return;
    event.preventDefault();
    event.stopPropagation();
  };

  return (
    <>
      <ReasonLineToolbar
        note={
          <>
            {layout.seats.length} seats · click an empty square to place, drag to move
            {outcome && <b> · {outcome}</b>}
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
      <Room layout={room} className={moving.dragging ? 'designed moving' : 'designed'}>
        {Array.from({ length: cols * rows }, (_, index) => {
          const cell = { col: index % cols, row: Math.floor(index / cols) };
          return (
            <button
              key={idOf(cell)}
              type="button"
              className="cell"
              id={idOf(cell)}
              aria-label={`Place at column ${cell.col + 1}, row ${cell.row + 1}`}
              tabIndex={idOf(cell) === idOf(lastCell) ? 0 : -1}
              style={areaOf(cell)}
              onFocus={() => setLastCell(cell)}
              onClick={() => put(cell)}
              onKeyDown={(event) => onCellKey(event, cell)}
              {...moving.place(cell)}
            />
          );
        })}
        {items.map((item) => {
          const thing = moving.thing(item.id);
          return (
            <button
              key={item.id}
              type="button"
              className={isForSitting(item.kind) ? 'item' : 'item fixture'}
              style={areaOf(item)}
              {...thing}
              aria-pressed={item.id === selectedId}
              onClick={() => toggle(item.id)}
              onKeyDown={(event) => onItemKey(event, item)}
              onDragStart={(event) => {
                thing.onDragStart(event);
                // Its first square is where it lands, so that is what the pointer holds.
                event.dataTransfer.setDragImage(event.currentTarget, 12, 12);
              }}
            >
              {(item.rotation !== 0 || item.id === selectedId) && (
                <ArrowUp
                  className="icon"
                  aria-label={`turned ${item.rotation}°`}
                  style={{ rotate: `${item.rotation}deg` }}
                />
              )}
              {captionOf(item)}
            </button>
          );
        })}
      </Room>
      {panel}
    </>
  );
}
