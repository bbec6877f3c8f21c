import type { Channel } from '#shared/ipc/channels';
import type { Fields, Rule } from '#shared/ipc/rules/rule';
import { VALIDATORS } from '#shared/ipc/validate';
import { PRESENTATION_SURFACE_IDS } from '#shared/live/kinds';
import type { Db } from '../../main/db/sql';
import type { Random } from '../random';

/**
 * Makes valid payloads for all channels. Each field gets one of many values, chosen so that the channel's validation rule
 * accepts it. So a new channel needs no code here.
 */

type PayloadMaker = (channel: Channel, odd: number) => unknown;

const ODD_DATES = ['0000-01-01', '0001-01-01', '1900-01-01', '2024-02-29', '2199-12-31', '9999-12-31'];
const TIMES = ['09:15', '10:00', '14:45'];
const TEXTS = ['A sample text', '3', '2026-27'];
const ODD_TEXTS = [
  'unknown',
  '',
  ' ',
  '\u00a0',
  "Robert'); DROP TABLE student;--",
  '=1+1',
  '%_*"',
  '@{}',
  '\0',
  '\ud800',
  '🙂'.repeat(30),
  'شيماء',
  '__proto__',
  'constructor',
  '../../x',
  '{"a":1}',
];
const NUMBERS = [0, 1, 2, 3, 5, 30, 60, 500, 1000];
const ODD_NUMBERS = [-1, -0, 7, 20, 64, 100, 10_000, 99_999_999, Number.MAX_SAFE_INTEGER];

/** `dates` are ordinary dates. The returned function gives `odd` percent of the fields a value that nobody would enter. */
export function payloadMaker(db: Db, dates: string[], random: Random): PayloadMaker {
  const recordsFor = recordsByField(db);

  function candidates(
    { channel, odd }: { channel: string; odd: number },
    [field, rule]: [string, Rule<unknown>],
    siblings: Fields,
  ): unknown[] {
    const { fields, longest = 0, least = 0, most = 0, moment } = rule.limits ?? {};
    const records = recordsFor(channel, field);
    // The records of the child whose id the payload already has.
    const theirs = records.filter(({ student_id }) => student_id && student_id === siblings.studentId);
    const ids = [theirs, records, records].flatMap((list) => (list.length > 0 ? random.pick(list).id : []));
    const told = [rule('\u0001', field, siblings), rule(['\u0001'], field, siblings)].flatMap(wordsOf);
    const object = fields && fill(fields, { channel, odd });
    const usual: unknown[] = [
      ...(object ? [object, [object]] : []),
      ...(moment || DATE_LENGTHS.includes(longest) ? [] : TEXTS),
      ...[...told, ...dates, ...TIMES, `${random.pick(dates)}T09:30:00`],
      ...[...NUMBERS, least, true, false],
      ...[ids.slice(0, 1), [...new Set(ids)], told.slice(-1), [1, 3], [ids]].filter(
        ([one]) => one !== undefined,
      ),
      ...knownFor(field, recordsFor(channel, 'studentId'), random),
    ];
    const strange: unknown[] = [
      ...[...ODD_DATES, '00:00', '23:59', `${random.pick(ODD_DATES)}T23:59:59`],
      ...[...ODD_TEXTS, 'x'.repeat(longest), random.pick(recordsFor(channel, 'any id')).id],
      ...[...ODD_NUMBERS, least, most],
      ...[[], {}, ['unknown'], [''], [...ids, ...ids], undefined, null],
    ];
    const first = random.chance(odd) ? strange : ids;
    return [first, usual, strange].flatMap((list) => list.toSorted(() => random.next() - 0.5));
  }

  function fill(
    fields: Readonly<Record<string, Rule<unknown>>>,
    about: { channel: string; odd: number },
  ): Fields {
    const value: Record<string, unknown> = {};
    for (const [field, rule] of Object.entries(fields)) {
      const passes = (one: unknown) => !rule(one, field, value);
      if (random.chance(40) && passes(undefined)) continue;
      const fitting = candidates(about, [field, rule], value).find(passes);
      if (fitting !== undefined) value[field] = fitting;
    }
    return value;
  }

  return (channel, odd) => {
    const rule = VALIDATORS.get(channel);
    if (!rule?.(undefined, 'payload', {})) return undefined;
    const { fields } = rule.limits ?? {};
    let complaint: unknown;
    for (let tries = 0; tries < 200; tries += 1) {
      const payload = fields
        ? fill(fields, { channel, odd })
        : { surface: random.pick(PRESENTATION_SURFACE_IDS), title: 'Groups' };
      complaint = rule(payload, 'payload', {});
      if (!complaint) return payload;
    }
    throw new Error(`No payload could be made for ${channel}: ${complaint}`);
  };
}

const DATE_LENGTHS = [10, 40];

/** Returns the accepted values that an error message lists, as in "must be one of iep, 504". */
function wordsOf(complaint: string | false | undefined): (string | number)[] {
  const [, list = ''] = /must be (?:one of )?(.*)/.exec(complaint || '') ?? [];
  const words = list.split(/[ ,"]+/).filter((word) => !['', 'a', 'an', 'or', 'and'].includes(word));
  return words.flatMap((word) => (/^\d+$/.test(word) ? [word, Number(word)] : word));
}

/** Returns values for fields whose rules do not say what they accept. */
function knownFor(field: string, children: Known[], random: Random): unknown[] {
  const studentId = random.pick(children).id;
  switch (field) {
    case 'bytes':
      return [new TextEncoder().encode('%PDF-1.4')];
    case 'candidates':
      return [
        [{ first_name: 'Ana', last_name: 'Alvarez' }],
        [{ first_name: 'Bo', odd: {} }, { first_name: '' }],
      ];
    case 'changes':
      return [{ preferred_name: 'Kit' }, { first_name: '' }, { date_of_birth: 'in May' }];
    case 'document':
      return ['support-card', 'pullout-sub'];
    case 'mapping':
      return [{ illness: true }];
    case 'overrides':
      return [{ first_name: 'merged' }];
    case 'page':
      return ['sub-packet-cover', 'sub-packet-jobs'];
    case 'params':
      return [{ studentId }];
    case 'perStudent':
      return [{ [studentId]: { summary: 'We spoke.', topics: ['academic'] } }];
    case 'scope':
      return [{ kind: 'student', studentIds: [studentId] }];
    case 'templateId':
      return ['report-card', 'certificate', 'support-card', 'grade-summary'];
    default:
      return [];
  }
}

/** The tables of id fields whose name does not tell the table. The keys are feature and field. */
const TABLES: Readonly<Record<string, string>> = {
  'family entryId': 'contact_entry',
  'family id': 'medical_contact',
  'family recipientIds': 'adult',
  'conference adultIds': 'adult',
  'conference recipientIds': 'adult',
  'family overrideId': 'dismissal_override',
  'family noteId': 'family_note',
  'note noteId': 'student_note',
  'losttime entryId': 'interruption',
  'losttime categoryId': 'interruption_category',
  'live categoryId': 'interruption_category',
  'live boardId': 'rotation_board',
  'live presetId': 'timer_preset',
  'grade categoryId': 'grade_category',
  'groups groupSetId': 'group_set',
  'groups constraintId': 'section_constraint',
  'pullout groupId': 'service_group',
  'pullout exceptionId': 'service_exception',
  'pullout memberId': 'service_group_member',
  'support designationId': 'support_designation',
  'support id': 'service_minutes',
  'sub id': 'sub_procedure',
  'cold-call id': 'cold_call_free',
  'schedule templateId': 'day_template',
  'schedule specialId': 'special_assignment',
  'schedule cycleId': 'schedule_cycle',
  'schedule orderedIds': 'cycle_day',
  'seating overrideId': 'seating_override',
  'exam-remembered linkId': 'exam_student_link',
};

interface Known {
  id: string;
  student_id?: string;
}

/** Finds the records that an id field can mean: for "studentId" children, for "entryId" entries of the channel's feature. */
function recordsByField(db: Db): (channel: string, field: string) => Known[] {
  const tables = db
    .prepare(
      `SELECT name FROM sqlite_schema
       WHERE type = 'table' AND EXISTS (SELECT 1 FROM pragma_table_info(sqlite_schema.name) WHERE name = 'id')`,
    )
    .pluck()
    .all() as string[];
  const rows = new Map(
    tables.map((table) => [table, db.prepare(`SELECT * FROM "${table}" LIMIT 300`).all() as Known[]]),
  );
  const everything = [...rows.values()].flat();
  const insights = db
    .prepare('SELECT occurrence_key AS id, student_id FROM insight_occurrence')
    .all() as Known[];
  const found = new Map<string, Known[]>();

  const lookUp = (feature: string, field: string): Known[] => {
    if (field === 'occurrenceKey' || field === 'occurrenceKeys') return insights;
    if (/^(survivor|merged)Id$|^student[AB]$/.test(field)) return rows.get('student') ?? [];
    if (field === 'any id') return everything;
    if (!/(^i|I)ds?$/.test(field) || (field === 'templateId' && feature !== 'schedule')) return [];
    const record = field.replace(/Ids?$/, '').replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`);
    const own = rows.get(TABLES[`${feature} ${field}`] ?? record);
    if (own) return own;
    const alike = tables.filter((table) => table.endsWith(`_${record}`));
    const ofFeature = alike.filter((table) => table.startsWith(feature));
    const meant = ofFeature.length > 0 ? ofFeature : alike;
    return meant.length > 0 ? meant.flatMap((table) => rows.get(table) ?? []) : everything;
  };
  return (channel, field) => {
    const [feature = ''] = channel.split(':');
    const key = `${feature} ${field}`;
    const records = found.get(key) ?? lookUp(feature, field);
    found.set(key, records);
    return records;
  };
}
