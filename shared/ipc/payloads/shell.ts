/*
 * Holds the payload rules for startup, settings, backups, restoring, privacy and printing, in one
 * map for the shell and one for print channels. Rules too particular to share, for new
 * passphrases, setting keys and print parameters, are built first and then placed in the maps.
 */
import { isTheExample, MIN_PASSPHRASE_LENGTH, passphraseLongEnough } from '../../crypto/passphrase';
import {
  all,
  flag,
  isObject,
  json,
  noPayload,
  oneOf,
  only,
  optional,
  payload,
  type Rule,
  savePath,
  templateId,
  text,
  word,
  yes,
} from '../rules';

/**
 * Only for choosing a passphrase. Unlocking, restoring and the current passphrase use plain
 * `text(512)`, so the minimum length does not apply to them. `text` comes first, so the later
 * tests work on a real string and `String(value)` only satisfies the types.
 */
const newPassphrase: Rule<string> = all(
  text(512),
  only(
    (value) => passphraseLongEnough(String(value)),
    `recovery passphrase must be at least ${MIN_PASSPHRASE_LENGTH} characters`,
  ),
  only((value) => !isTheExample(String(value)), 'recovery passphrase must not be the example'),
);

/**
 * Must begin with a small letter: `ui.fontSize` passes, `Theme` and `font-size` do not.
 */
const settingKey: Rule<string> = all(
  text(100),
  only((value) => /^[a-z][a-zA-Z0-9.]*$/.test(String(value)), 'setting key must be a dotted identifier'),
);

/**
 * In `settings:write` absence is tested before `json`, which would otherwise call undefined "not
 * serializable". Null passes, since it can be written as JSON. The size is that of the JSON text,
 * so "abc" counts 5 with its quotes.
 */
export const shellPayloads = {
  'app:status': noPayload,
  'app:unlock': payload({ passphrase: text(512) }),
  'firstrun:create': payload({
    passphrase: newPassphrase,
    teacherName: optional(text(200)),
    schoolName: optional(text(200)),
  }),
  'firstrun:acknowledge-card': payload({ acknowledged: flag, withoutPrinting: optional(flag) }),
  'settings:read': noPayload,
  'settings:write': payload({
    key: settingKey,
    value: all(
      only((value) => value !== undefined, '$ is required'),
      json(64_000, '$ is not serializable', '$ is too large'),
    ),
  }),
  'settings:choose-folder': payload({
    purpose: word(40, ['backup', 'export', 'data'], 'purpose must be backup, export, or data'),
  }),
  'settings:choose-backup-file': noPayload,
  'settings:change-passphrase': payload({ currentPassphrase: text(512), newPassphrase }),
  'backup:now': noPayload,
  'backup:list': noPayload,
  'restore:inspect': payload({ archivePath: text(), passphrase: optional(text(512)) }),
  'restore:apply': payload({
    archivePath: text(),
    passphrase: optional(text(512)),
    confirmed: yes('restore must be explicitly confirmed'),
  }),
  'privacy:conceal': noPayload,
  'privacy:reveal': noPayload,
};

/**
 * The parameters with which a page can request a document. They never contain a child's data: the main process reads that
 * from the database.
 */
const PRINT_PARAMS = [
  'sectionId',
  'subjectId',
  'studentId',
  'gradingPeriodId',
  'yearId',
  'from',
  'to',
  'entryId',
  'groupSetId',
  'week',
  'toWeek',
  'chartId',
  'asOf',
  'certificateTitle',
  'certificateReason',
  'gradeProfile',
  'columns',
  'grain',
  'roundId',
  'appointmentId',
  'formId',
  'collectionId',
  'depositId',
] as const;
/**
 * A name here must also stand in `PRINT_PARAMS`, or it is refused as unexpected before its digits
 * are tested.
 */
const WEEKS = ['week', 'toWeek'];

/**
 * No parameter is required, so an empty object passes; which ones a template needs is not decided
 * here.
 */
const printParams: Rule<{ [K in (typeof PRINT_PARAMS)[number]]?: string }> = (params, field) => {
  if (!isObject(params)) return `"${field}" must be an object`;
  // Uses `some` because `includes` on this tuple of literals would not accept a plain string in
  // TypeScript.
  const unexpected = Object.keys(params).filter((name) => !PRINT_PARAMS.some((param) => param === name));
  if (unexpected.length > 0) return `unexpected param(s): ${unexpected.join(', ')}`;
  for (const [name, value] of Object.entries(params)) {
    // A key that is present with undefined is refused too, so a page has to leave the key out.
    if (typeof value !== 'string' || value.length > 64) return `param "${name}" must be a short string id`;
    // One to three digits: "7" and "012" pass, "-1", "1.5" and an empty text do not.
    if (WEEKS.includes(name) && !/^\d{1,3}$/.test(value)) return `param "${name}" must be a week number`;
  }
  return undefined;
};

/**
 * The argument of `savePath` must match the name of the field above it. If only one were renamed,
 * the lookup would find undefined and every path given would be refused.
 */
export const printPayloads = {
  'print:template': payload({
    templateId,
    params: optional(printParams),
    destination: optional(oneOf(['preview', 'print', 'save'], 'destination must be preview, print, or save')),
    savePath: savePath('destination'),
  }),
  'print:printers': noPayload,
};
