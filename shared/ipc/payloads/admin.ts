import { MONEY_KINDS, PAYMENT_METHODS, RECURRENCES } from '../../admin/kinds';
import {
  cents,
  date,
  dateRange,
  type Fields,
  filledText,
  flag,
  freeText,
  id,
  noPayload,
  nullable,
  occurrenceKey,
  oneOf,
  only,
  optional,
  orNull,
  payload,
  type Rule,
  someRecordIds,
  text,
  timestamp,
  when,
  wholeFrom,
  word,
} from '../rules';

const todoTitle = filledText(200, 'a todo needs a title');
const recurrence = nullable(oneOf(RECURRENCES, '$ must be weekly or monthly'));

/** The insight cards on the screen. One call asks about all of them. */
const occurrenceKeys: Rule<string[]> = (keys) => {
  // This has to come first, because the steps below read `length` and call `findIndex`.
  if (!Array.isArray(keys)) return 'occurrenceKeys must be an array';
  // The count is checked before any key is looked at, so an oversized list is refused without a
  // scan. 500 keys pass, 501 do not.
  if (keys.length > 500) return 'too many occurrenceKeys';
  // Finds the first bad key, or -1 if there is none, which is also the result for an empty list.
  const bad = keys.findIndex((key) => typeof key !== 'string' || key === '' || key.length > 300);
  // The comparison with 0 matters, since index 0 is a bad key too. For `['a', '']` the message
  // names `occurrenceKeys[1]`; with -1 the result is false and the list passes.
  return bad >= 0 && `occurrenceKeys[${bad}] must be a short string`;
};

export const todoPayloads = {
  'todo:list': payload({
    yearId: id,
    asOf: date,
    view: optional(oneOf(['today', 'week', 'all', 'done'], '$ must be today, week, all or done')),
    studentId: optional(id),
  }),
  'todo:create': payload({
    yearId: id,
    title: todoTitle,
    dueDate: date,
    priority: optional(flag),
    studentId: nullable(id),
    sectionId: nullable(id),
    recurrence,
  }),
  'todo:update': payload({
    todoId: id,
    title: optional(text(200)),
    dueDate: optional(date),
    priority: optional(flag),
    recurrence,
  }),
  'todo:complete': payload({ todoId: id, at: optional(timestamp) }),
  'todo:reopen': payload({ todoId: id }),
  'todo:void': payload({ todoId: id, reason: filledText(500, 'removing a todo needs a reason') }),
  'todo:sweep': payload({ yearId: id }),
  'todo:from-insight': payload({ yearId: id, occurrenceKey, title: todoTitle, dueDate: date }),
  'todo:for-insights': payload({ occurrenceKeys }),
  'todo:overdue-count': payload({ yearId: id, asOf: date }),
};

/** Without a range, the channel returns all hours. A range needs both ends. */
const hasRange = ({ from, to }: Fields) => from !== undefined || to !== undefined;
/**
 * Both ends use the same condition, so sending only `from` also turns on the rule for `to`. The
 * condition compares with undefined, so an end that is null counts as given.
 */
const hoursRange = payload({
  from: when(hasRange, dateRange.from),
  to: when(hasRange, dateRange.to),
});

/**
 * Hours are whole hundredths, which avoids fractions: 1.5 hours is sent as 150. An entry can hold
 * 0.01 to 1,000 hours, and the target of a window can go up to 10,000.
 */
export const pdPayloads = {
  'pd:categories': payload({ includeRetired: optional(flag) }),
  'pd:create-category': payload({ name: text(60) }),
  'pd:entries': hoursRange,
  'pd:add-entry': payload({
    date,
    hoursHundredths: wholeFrom(1, 100_000),
    category: text(60),
    provider: optional(text(200)),
    topic: optional(text(200)),
    note: optional(freeText),
    attachmentId: nullable(id),
  }),
  'pd:void-entry': payload({
    entryId: id,
    reason: filledText(500, 'removing an entry needs a reason'),
  }),
  'pd:attach-certificate': payload({ entryId: id, attachmentId: orNull(id) }),
  'pd:windows': noPayload,
  'pd:create-window': payload({
    label: text(120),
    ...dateRange,
    targetHundredths: wholeFrom(1, 1_000_000),
  }),
  'pd:remove-window': payload({ windowId: id }),
  'pd:summary': hoursRange,
};

/**
 * Charging students and reading the standings share this rule, so a new field here reaches both
 * channels.
 */
const collection = payload({ collectionId: id, asOf: optional(date) });

/**
 * Amounts are whole cents. For a new entry, -250 passes as minus 2.50, while 2.5 and the string
 * '250' fail `Number.isSafeInteger`.
 */
export const moneyPayloads = {
  'money:collections': payload({ yearId: id }),
  'money:create-collection': payload({
    yearId: id,
    name: filledText(200, 'a collection needs a name'),
    dueDate: date,
    amountCents: cents,
    sectionIds: someRecordIds('a collection has to cover at least one class'),
    formId: nullable(id),
    note: optional(freeText),
  }),
  'money:charge-students': collection,
  'money:standings': collection,
  'money:add-entry': payload({
    collectionId: id,
    studentId: id,
    kind: word(20, MONEY_KINDS),
    // An adjustment may be negative. The money ledger checks which sign each kind of entry needs.
    amountCents: only<number>(Number.isSafeInteger, '$ must be a whole number of cents'),
    date,
    method: nullable(word(20, PAYMENT_METHODS, '$ must be cash, check or online')),
    checkNumber: optional(text(40)),
    reason: optional(text(500)),
    correctsEntryId: nullable(id),
    refundsPaymentId: nullable(id),
  }),
  'money:void-entry': payload({
    entryId: id,
    reason: filledText(500, 'voiding an entry needs a reason'),
  }),
  'money:pending-deposit': payload({ collectionId: id }),
  'money:mark-deposited': payload({ collectionId: id, depositedOn: date, note: optional(text(500)) }),
  'money:deposits': payload({ yearId: id }),
};
