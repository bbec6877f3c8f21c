/*
 * Holds the payload rules for school years, their grading periods and their sections. Creating
 * demands the labels or names and, for years and periods, both dates; updating demands only the id
 * of the record.
 */
import { date, filledText, flag, id, noPayload, optional, payload, text } from '../rules';

/**
 * In the updates `optional` lets a field be absent but not null, so these fields can be changed
 * but not cleared. An update with nothing but its id passes.
 */
export const yearPayloads = {
  'year:list': noPayload,
  'year:create': payload({ label: text(100), startDate: date, endDate: date }),
  'year:update': payload({
    yearId: id,
    label: optional(text(100)),
    startDate: optional(date),
    endDate: optional(date),
  }),
  'year:void': payload({ yearId: id, reason: text(500) }),
  'year:periods': payload({ yearId: id }),
  'period:create': payload({ yearId: id, label: text(60), startDate: date, endDate: date }),
  'period:update': payload({
    periodId: id,
    label: optional(text(60)),
    startDate: optional(date),
    endDate: optional(date),
  }),
  'period:delete': payload({ periodId: id }),
  'period:preview-delete': payload({ periodId: id }),
  'period:gaps': payload({ yearId: id }),
  'section:list': payload({ yearId: id }),
  'section:create': payload({
    yearId: id,
    name: text(120),
    gradeLevel: text(10),
    isHomeroom: optional(flag),
  }),
  'section:update': payload({
    sectionId: id,
    name: optional(text(120)),
    gradeLevel: optional(text(10)),
    isHomeroom: optional(flag),
  }),
  'section:void': payload({ sectionId: id, reason: text(500) }),
  'section:restore': payload({
    sectionId: id,
    reason: filledText(500, 'bringing a class back needs a reason'),
  }),
};
