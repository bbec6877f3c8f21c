import { type DocumentWatch, ofStudents, watching } from '../documents/print-log';
import { ADULTS_WITH_PHONES } from '../family/watch';

/** What a child's support card is printed from. */
export const SUPPORT_CARD_WATCH: DocumentWatch = {
  document: 'support-card',
  label: 'support card',
  lead: 'The support card in the binder is out of date',
  ...watching({
    designations: [{ table: 'support_designation', where: ofStudents }],
    // Nothing is written on the day that one begins or ends, and still the card is wrong from then on.
    // Beginnings and ends are both counted, so that one taking over from another does not go unnoticed.
    accommodations: ['effective_from', 'effective_until'].map((day) => ({
      table: 'accommodation',
      where: ofStudents,
      live: `voided_at IS NULL AND ${day} <= :asOf`,
    })),
    'service minutes': [{ table: 'service_minutes', where: ofStudents, live: 'TRUE' }],
    'support contacts': ADULTS_WITH_PHONES,
    health: [{ table: 'health_flag', where: ofStudents }],
    'name and photo': [
      { table: 'student', where: (students) => `id IN ${students}` },
      {
        table: 'student_alias',
        where: (students) => `canonical_id IN ${students}`,
        changedAt: 'created_at',
        live: 'TRUE',
      },
    ],
  }),
};
