import { describe, expect, test } from 'vitest';
import type { DeliveryOutcome, PrintTemplateReply } from '#shared/print/replies';
import { backupFolderWarning, describeDelivery, describeSet, wasDelivered } from './print-or-save';

const reply = (delivery: Partial<DeliveryOutcome> | null, more: Partial<PrintTemplateReply> = {}) =>
  ({
    cancelled: false,
    delivery: delivery && {
      cancelled: false,
      printed: false,
      savedTo: null,
      failureReason: null,
      bytes: 1536,
      ...delivery,
    },
    ...more,
  }) as PrintTemplateReply;

const SUFFIX = 'Secured binder only.';

describe('what became of a document', () => {
  test.each([
    ['saved', reply({ kind: 'save', savedTo: '/u/a.pdf' }), true, `Saved to /u/a.pdf (2 KB). ${SUFFIX}`],
    ['save box closed', reply(null, { cancelled: true }), false, 'Cancelled — nothing was saved.'],
    ['nothing made', reply(null), false, 'Nothing was sent anywhere.'],
    [
      'printed',
      reply({ kind: 'print', printed: true }),
      true,
      `Sent to the printer you chose. Orvane cannot tell whether it came out — check the printer. ${SUFFIX}`,
    ],
    [
      'print box closed',
      reply({ kind: 'print', cancelled: true }),
      false,
      'Cancelled — nothing was printed.',
    ],
    [
      'refused, with pages missing',
      reply({ kind: 'print', failureReason: 'It is out of paper.' }, { pagesNotMade: 3 }),
      false,
      'Not printed: It is out of paper.',
    ],
    [
      'printed, with a page missing',
      reply({ kind: 'print', printed: true }, { pagesNotMade: 1 }),
      true,
      'A page of it could not be made: the sheet in its place says so. It was sent to the printer. Make the document again; if the sheet comes back, keep it and report which document it names.',
    ],
    [
      'saved, with pages missing',
      reply({ kind: 'save', savedTo: '/u/a.pdf' }, { pagesNotMade: 2 }),
      true,
      '2 of its pages could not be made: the sheet in its place says so. It was saved to /u/a.pdf. Make the document again; if the sheet comes back, keep it and report which document it names.',
    ],
    [
      'printed by a page that never said it was drawn',
      reply({ kind: 'print', printed: true }, { renderReported: false }),
      true,
      'It was sent to the printer, but it took too long to draw and may be empty. Look at it, and make it again.',
    ],
    ['prepared', reply({ kind: 'preview', bytes: 511 }), true, 'Prepared (0 KB) — not sent anywhere.'],
  ])('%s', (_, answer, delivered, sentence) => {
    expect(wasDelivered(answer)).toBe(delivered);
    expect(describeDelivery(answer, SUFFIX)).toBe(sentence);
  });
});

test('a card saved beside the backups it opens is warned about', () => {
  expect(backupFolderWarning(reply(null))).toBe('');
  expect(backupFolderWarning(reply(null, { savedInsideBackupFolder: true }))).toMatch(
    /^It was saved inside your backup folder, .* else\. $/,
  );
});

test.each([
  ['save', { delivered: true }, 'Reminder slips saved as one document to the file you chose.'],
  ['print', { delivered: true }, /^Reminder slips sent to the printer as one document\. Orvane cannot tell/],
  ['save', { failureReason: 'the disk is full.' }, 'Not saved: the disk is full.'],
  ['save', {}, 'Not saved: nothing was written.'],
  ['print', {}, 'Not printed: the printer refused the job.'],
  [
    'save',
    { savedTo: '/slips.pdf', failureReason: 'The class set has a page…' },
    'The class set has a page…',
  ],
] as const)('what became of one document for a whole list: %s, %j', (kind, run, sentence) => {
  const nothing = { delivered: false, delivery: null, savedTo: null, failureReason: null };
  expect(describeSet('Reminder slips', kind, { ...nothing, ...run })).toMatch(sentence);
});
