import type { Handlers } from '#shared/ipc/contract';
import type { SeatingReplies } from '#shared/seating/replies';
import { requireDb } from '../state';
import { applyChart, chartOn, draftsOn, listCharts, seatHistoryFor } from './charts';
import { Unsatisfiable } from './error';
import {
  addItem,
  createLayout,
  duplicateLayout,
  listLayouts,
  moveItem,
  previewRetireLayout,
  readLayout,
  removeItem,
  renameLayout,
  seatFactsFor,
  setLayoutActive,
} from './layouts';
import { listNeeds, removeNeed, setNeed } from './needs';
import { acknowledgeOverride, clearOverride, listOverrides } from './overrides';
import {
  assignSeat,
  autoArrange,
  beginArranged,
  beginChart,
  setPinned,
  unassignSeat,
  withViolations,
} from './placing';

export const seatingChannels = {
  'seating:layouts': ({ sectionId }) => ({ layouts: listLayouts(requireDb(), sectionId) }),
  'seating:layout': ({ layoutId }) => {
    const layout = readLayout(requireDb(), layoutId);
    return { layout, facts: layout ? [...seatFactsFor(requireDb(), layoutId).values()] : [] };
  },
  'seating:create-layout': (layout) => ({ layout: createLayout(requireDb(), layout) }),
  'seating:rename-layout': ({ layoutId, name }) => {
    renameLayout(requireDb(), layoutId, name);
    return { ok: true };
  },
  'seating:set-layout-active': ({ layoutId, active }) => {
    setLayoutActive(requireDb(), layoutId, active);
    return { ok: true };
  },
  'seating:preview-retire-layout': ({ layoutId, asOf }) => ({
    consequence: previewRetireLayout(requireDb(), layoutId, asOf),
  }),
  'seating:duplicate-layout': ({ layoutId, name }) => ({
    layout: duplicateLayout(requireDb(), layoutId, name),
  }),
  'seating:add-item': ({ layoutId, ...item }) => ({ id: addItem(requireDb(), layoutId, item) }),
  'seating:move-item': ({ itemId, ...changes }) => {
    moveItem(requireDb(), itemId, changes);
    return { ok: true };
  },
  'seating:remove-item': ({ itemId }) => {
    removeItem(requireDb(), itemId);
    return { ok: true };
  },

  'seating:needs': ({ sectionId }) => ({ needs: listNeeds(requireDb(), sectionId) }),
  'seating:set-need': (need) => {
    setNeed(requireDb(), need);
    return { ok: true };
  },
  'seating:remove-need': ({ needId }) => {
    removeNeed(requireDb(), needId);
    return { ok: true };
  },

  'seating:create-chart': (chart) => ({ chart: beginChart(requireDb(), chart) }),
  'seating:chart': ({ chartId }) => withViolations(requireDb(), chartId),
  'seating:chart-on': ({ sectionId, date }) => ({
    chart: chartOn(requireDb(), sectionId, date),
    drafts: draftsOn(requireDb(), sectionId, date),
  }),
  'seating:apply-chart': ({ chartId, date }) => ({ chart: applyChart(requireDb(), chartId, date) }),
  'seating:charts': ({ sectionId, limit }) => ({ charts: listCharts(requireDb(), sectionId, limit) }),
  'seating:seat-history': ({ sectionId, studentId }) => ({
    history: seatHistoryFor(requireDb(), sectionId, studentId),
  }),
  'seating:auto': ({ begin, chartId = '', ...how }) => {
    const db = requireDb();
    try {
      const arranged = begin ? beginArranged(db, begin, how) : autoArrange(db, { chartId, ...how });
      return { ok: true, ...arranged, clashes: [] };
    } catch (refusal) {
      if (refusal instanceof Unsatisfiable) return { ok: false, clashes: refusal.clashes };
      throw refusal;
    }
  },
  'seating:assign': (place) => assignSeat(requireDb(), place),
  'seating:unassign': ({ chartId, studentId }) => unassignSeat(requireDb(), chartId, studentId),
  'seating:pin': ({ chartId, studentId, pinned }) => {
    setPinned(requireDb(), chartId, studentId, pinned);
    return { ok: true };
  },
  'seating:override': (rule) => {
    acknowledgeOverride(requireDb(), rule);
    return withViolations(requireDb(), rule.chartId);
  },
  'seating:overrides': ({ chartId }) => ({ overrides: listOverrides(requireDb(), chartId) }),
  'seating:clear-override': ({ overrideId }) => {
    clearOverride(requireDb(), overrideId);
    return { ok: true };
  },
} satisfies Handlers<keyof SeatingReplies>;
