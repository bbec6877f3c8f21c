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

export const ROTATIONS = [0, 90, 180, 270] as const;
export type Rotation = (typeof ROTATIONS)[number];

export const NEED_KINDS = ['needs-front', 'needs-aisle', 'needs-door'] as const;
export type NeedKind = (typeof NEED_KINDS)[number];

/** What the teacher may accept as broken on a chart: a child's need, or a rule between two children. */
export const OVERRIDE_KINDS = [...NEED_KINDS, ...CONSTRAINT_KINDS] as const;
export type OverrideKind = (typeof OVERRIDE_KINDS)[number];
