import type { Handlers } from '#shared/ipc/contract';
import type { ScheduleReplies } from '#shared/schedule/replies';
import { requireDb } from '../state';
import { clearCalendarDays, listCalendarDays, markCalendarDays, previewCalendarChange } from './calendar';
import { createCycle, readCycle, renameCycleDay, reorderCycleDays, setCycleDayTemplate } from './cycle';
import { addEvent, listEvents, voidEvent } from './events';
import { addBlock, addSpecial, listBlocks, removeBlock, removeSpecial, updateBlock } from './items';
import { clearException, setException } from './one-off-days';
import { resolveDay, resolveRange } from './resolve';
import {
  createTemplate,
  listTemplates,
  previewRetireTemplate,
  renameTemplate,
  setTemplateActive,
} from './templates';

export const scheduleChannels = {
  'schedule:cycle': ({ yearId }) => ({ cycle: readCycle(requireDb(), yearId) }),
  'schedule:create-cycle': ({ yearId, ...cycle }) => ({ cycle: createCycle(requireDb(), yearId, cycle) }),
  'schedule:rename-cycle-day': ({ cycleDayId, label }) => {
    renameCycleDay(requireDb(), cycleDayId, label);
    return { ok: true };
  },
  'schedule:reorder-cycle': ({ cycleId, orderedIds }) => {
    reorderCycleDays(requireDb(), cycleId, orderedIds);
    return { ok: true };
  },
  'schedule:set-cycle-day-template': ({ cycleDayId, templateId }) => {
    setCycleDayTemplate(requireDb(), cycleDayId, templateId);
    return { ok: true };
  },

  'schedule:templates': ({ yearId }) => ({ templates: listTemplates(requireDb(), yearId) }),
  'schedule:create-template': ({ yearId, ...template }) => ({
    template: createTemplate(requireDb(), yearId, template),
  }),
  'schedule:rename-template': ({ templateId, name }) => {
    renameTemplate(requireDb(), templateId, name);
    return { ok: true };
  },
  'schedule:preview-retire-template': ({ templateId }) => ({
    consequence: previewRetireTemplate(requireDb(), templateId),
  }),
  'schedule:set-template-active': ({ templateId, active }) => {
    setTemplateActive(requireDb(), templateId, active);
    return { ok: true };
  },

  'schedule:blocks': ({ templateId }) => ({ blocks: listBlocks(requireDb(), templateId) }),
  'schedule:add-block': ({ templateId, ...block }) => ({ id: addBlock(requireDb(), templateId, block) }),
  'schedule:update-block': ({ blockId, ...block }) => {
    updateBlock(requireDb(), blockId, block);
    return { ok: true };
  },
  'schedule:remove-block': ({ blockId }) => {
    removeBlock(requireDb(), blockId);
    return { ok: true };
  },
  'schedule:add-special': ({ cycleDayId, ...special }) => ({
    id: addSpecial(requireDb(), cycleDayId, special),
  }),
  'schedule:remove-special': ({ specialId }) => {
    removeSpecial(requireDb(), specialId);
    return { ok: true };
  },

  'schedule:set-exception': ({ yearId, ...day }) => {
    setException(requireDb(), yearId, day);
    return { ok: true };
  },
  'schedule:clear-exception': ({ yearId, date, sectionId }) => {
    clearException(requireDb(), yearId, date, sectionId);
    return { ok: true };
  },
  'schedule:add-event': ({ yearId, ...event }) => ({ id: addEvent(requireDb(), yearId, event) }),
  'schedule:void-event': ({ eventId, reason }) => {
    voidEvent(requireDb(), eventId, reason);
    return { ok: true };
  },
  'schedule:events': ({ yearId, from, to }) => ({ events: listEvents(requireDb(), yearId, from, to) }),
  'schedule:day': ({ yearId, date, sectionId }) => ({
    day: resolveDay(requireDb(), yearId, date, sectionId),
  }),
  'schedule:range': ({ yearId, from, to, sectionId }) => ({
    days: resolveRange(requireDb(), yearId, from, to, sectionId),
  }),

  'calendar:days': ({ yearId, from, to }) => ({
    days: listCalendarDays(requireDb(), yearId, from && to ? { from, to } : undefined),
  }),
  'calendar:preview': (change) => previewCalendarChange(requireDb(), change),
  'calendar:mark': (change) => markCalendarDays(requireDb(), change),
  'calendar:clear': (range) => clearCalendarDays(requireDb(), range),
} satisfies Handlers<keyof ScheduleReplies>;
