import { CONSTRAINT_KINDS } from '../groups/kinds';

export const ITEM_KINDS = [
  'desk',
  'pair',
  'table',
  'teacher-desk',
  'door',
  'rug',
  'whiteboard',
  'other',
] as const;
export type ItemKind = (typeof ITEM_KINDS)[number];

/** The number of seats of a new item, unless another number is given. */
export const SEATS_PER_KIND: Record<ItemKind, number> = {
  desk: 1,
  pair: 2,
  table: 4,
  'teacher-desk': 0,
  door: 0,
  rug: 0,
  whiteboard: 0,
  other: 0,
};

/** The width of a new item in cells, unless another width is given. */
export const WIDTH_PER_KIND: Record<ItemKind, number> = {
  desk: 1,
  pair: 2,
  table: 4,
  'teacher-desk': 3,
  door: 1,
  rug: 3,
  whiteboard: 3,
  other: 1,
};

export const ROTATIONS = [0, 90, 180, 270] as const;
export type Rotation = (typeof ROTATIONS)[number];

export const NEED_KINDS = ['needs-front', 'needs-aisle', 'needs-door'] as const;
export type NeedKind = (typeof NEED_KINDS)[number];

/** The rules that the teacher may accept as broken on a chart: a child's need, or a rule about two children. */
export const OVERRIDE_KINDS = [...NEED_KINDS, ...CONSTRAINT_KINDS] as const;
export type OverrideKind = (typeof OVERRIDE_KINDS)[number];
