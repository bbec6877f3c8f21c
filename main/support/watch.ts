import { ADULTS_WITH_PHONES, BANS } from '../family';
import { type DocumentWatch, ofStudents, type WatchedRows, watching } from '../print';
import { CHILDREN } from '../roster';

/**
 * Nothing is written on the day that one begins or ends, and still the paper is wrong from then on. Beginnings and ends
 * are both counted, so that one taking over from another does not go unnoticed.
 */
export const ACCOMMODATIONS: WatchedRows[] = ['effective_from', 'effective_until'].map((day) => ({
  table: 'accommodation',
  where: ofStudents,
  live: `voided_at IS NULL AND ${day} <= :asOf`,
}));

/** What a child's support card is printed from. */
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
