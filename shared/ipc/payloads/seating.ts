/*
 * Maps each seating channel to the rule its payload must pass. A payload must be an object without
 * unknown fields; its fields are then checked in the order they stand here, then any tie between
 * them, and the first complaint ends the check. The rules see the payload alone, so whether an id
 * exists or a seat is taken is not tested here.
 */
import { CONSTRAINT_KINDS } from '../../groups/kinds';
import { ITEM_KINDS, NEED_KINDS, OVERRIDE_KINDS, ROTATIONS } from '../../seating/kinds';
import {
  absentOrNull,
  all,
  date,
  either,
  filledText,
  flag,
  id,
  is,
  isSet,
  nullable,
  object,
  oneOf,
  only,
  optional,
  payload,
  smallCount,
  text,
  whole,
} from '../rules';

/**
 * Both ends pass, so 0 and 64 are positions and 65 is not. The text "3" and the number 2.5 are
 * refused, because nothing is converted.
 */
const position = whole(0, 64, '$ must be a grid position, 0..64');
/**
 * Starts at 1, so an item or a grid cannot have a width or height of 0.
 */
const size = whole(1, 64, '$ must be a whole number of grid cells, 1..64');
/**
 * The complaint is written out by hand: a change to `ROTATIONS` does not reach it.
 */
const rotation = oneOf(ROTATIONS, '$ must be 0, 90, 180 or 270');
/**
 * Shared by creating, renaming and duplicating. The length is checked before blankness, so 121
 * spaces are "too long", while 5 spaces bring up this complaint.
 */
const layoutName = filledText(120, 'a layout needs a name');

/**
 * Used both for `seating:create-chart` and for `begin` in `seating:auto`, so a field added here is
 * accepted by both channels.
 */
const newChart = {
  yearId: id,
  sectionId: id,
  layoutId: id,
  name: optional(text(120)),
  date,
  seatedAs: optional(id),
};

/**
 * In `seating:auto` the tie compares two absences: with both fields or neither, the two sides are
 * equal and it complains; with exactly one, they differ and it passes. In `seating:override`,
 * `kind` decides about `studentB`: a kind from `CONSTRAINT_KINDS` needs an id there, other kinds
 * need it absent or null. `isSet` stands before `id` so that a missing second student gets the
 * message about two students, not the one about a string.
 */
export const seatingPayloads = {
  'seating:layouts': payload({ sectionId: id }),
  'seating:layout': payload({ layoutId: id }),
  'seating:create-layout': payload({
    sectionId: id,
    name: layoutName,
    gridCols: optional(size),
    gridRows: optional(size),
  }),
  'seating:rename-layout': payload({ layoutId: id, name: layoutName }),
  'seating:set-layout-active': payload({ layoutId: id, active: flag }),
  'seating:preview-retire-layout': payload({ layoutId: id, asOf: date }),
  'seating:duplicate-layout': payload({ layoutId: id, name: layoutName }),
  'seating:add-item': payload({
    layoutId: id,
    kind: oneOf(ITEM_KINDS),
    col: position,
    row: position,
    width: optional(size),
    height: optional(size),
    rotation: optional(rotation),
    label: optional(text(120)),
    seatCount: optional(whole(0, 20, '$ must be a whole number, 0..20')),
  }),
  'seating:move-item': payload({
    itemId: id,
    col: optional(position),
    row: optional(position),
    rotation: optional(rotation),
    label: nullable(text(120)),
  }),
  'seating:remove-item': payload({ itemId: id }),
  'seating:needs': payload({ sectionId: id }),
  'seating:set-need': payload({
    studentId: id,
    sectionId: id,
    kind: oneOf(NEED_KINDS),
    note: nullable(text(500)),
  }),
  'seating:remove-need': payload({ needId: id }),
  'seating:create-chart': payload(newChart),
  'seating:chart': payload({ chartId: id }),
  'seating:chart-on': payload({ sectionId: id, date }),
  'seating:apply-chart': payload({ chartId: id, date }),
  'seating:charts': payload({ sectionId: id, limit: optional(smallCount) }),
  'seating:seat-history': payload({ sectionId: id, studentId: id }),
  'seating:auto': payload(
    {
      chartId: optional(id),
      begin: optional(object('$ must be an object', newChart)),
      date: optional(date),
      keepPinned: optional(flag),
    },
    ({ chartId, begin }) =>
      (chartId === undefined) === (begin === undefined) && 'needs a chart, or one to begin',
  ),
  'seating:assign': payload({ chartId: id, seatId: id, studentId: id }),
  'seating:unassign': payload({ chartId: id, studentId: id }),
  'seating:pin': payload({ chartId: id, studentId: id, pinned: flag }),
  'seating:override': payload({
    chartId: id,
    kind: oneOf(OVERRIDE_KINDS),
    studentA: id,
    studentB: either(
      is('kind', ...CONSTRAINT_KINDS),
      all(only(isSet, 'a keep-apart or keep-together override names two students'), id),
      absentOrNull('a seating-need override names one student'),
    ),
    note: nullable(text(500)),
  }),
  'seating:overrides': payload({ chartId: id }),
  'seating:clear-override': payload({ overrideId: id }),
};
