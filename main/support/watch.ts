import { ADULTS_WITH_PHONES, BANS } from '../family';
import { type DocumentWatch, ofStudents, type WatchedRows, watching } from '../print';
import { CHILDREN } from '../roster';

/**
 * On the day when an accommodation begins or ends, no row changes, but the printed paper is wrong from then on. So two
 * numbers are compared with those at the time of printing: how many have begun, and how many have ended. The number in force
 * would not do: it stays the same when one accommodation replaces another.
 */
export const ACCOMMODATIONS: WatchedRows[] = ['effective_from', 'effective_until'].map((day) => ({
  table: 'accommodation',
  where: ofStudents,
  live: `voided_at IS NULL AND ${day} <= :asOf`,
}));

/** The data that a child's support card is printed from. */
export const SUPPORT_CARD_WATCH: DocumentWatch = {
  document: 'support-card',
  label: 'support card',
  lead: 'The support card in the binder is out of date',
  ...watching({
    designations: [{ table: 'support_designation', where: ofStudents }],
    accommodations: ACCOMMODATIONS,
    'service minutes': [{ table: 'service_minutes', where: ofStudents, live: 'TRUE' }],
    'support contacts': ADULTS_WITH_PHONES,
    'pickup authorization': BANS,
    health: [{ table: 'health_flag', where: ofStudents }],
    'name and photo': CHILDREN,
  }),
};
