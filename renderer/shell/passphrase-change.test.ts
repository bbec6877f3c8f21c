import { expect, test } from 'vitest';
import type { PassphraseChangeOutcome } from '#shared/backup/replies';
import type { DocumentReply } from '../common/print-or-save';
import { changeOutcome } from './passphrase-change';

const changed: PassphraseChangeOutcome = {
  recoveryCardIssuedAt: '2026-10-13T08:00:00',
  backup: { published: 'Orvane.orvbak', pruned: [], removedFilesNotCarried: 0, notOurs: 0 },
  oldPassphraseBackups: 2,
  keepOldCardUntil: null,
  guidance: 'Keep the old card until Tuesday.',
};
const card = (savedTo: string | null, more = {}) =>
  ({
    cancelled: false,
    delivery: { kind: 'save', cancelled: false, printed: false, savedTo, bytes: 2048, failureReason: null },
    ...more,
  }) as DocumentReply;

const SAVED = 'The new recovery card was saved to /usb/card.pdf.';
const MOVE = 'It is not a card until it is off this computer — move it to a USB stick, or print it.';

test('a change that went well is told at the top, the old card first', () => {
  expect(changeOutcome(changed, card('/usb/card.pdf'))).toEqual({
    notice: `Keep the old card until Tuesday.\n\n${SAVED} ${MOVE}`,
  });
});

test.each([
  [
    'no backup folder',
    { ...changed, backup: { skipped: 'No backup folder is set yet.' } },
    card('/usb/card.pdf'),
    `${SAVED} ${MOVE} No backup was made, so every backup you have still opens only with your OLD passphrase. No backup folder is set yet. Keep the old card until you have made one.`,
  ],
  [
    'the save dialog closed',
    changed,
    card(null, { cancelled: true, delivery: null }),
    'Keep the old card until Tuesday. No new recovery card was saved. The old card no longer opens this passphrase — save one with “Save a recovery card as a PDF…” above, or print one.',
  ],
  [
    'a card that may be empty',
    changed,
    card('/usb/card.pdf', { renderReported: false }),
    'Keep the old card until Tuesday. The new recovery card may not be whole. It was saved to /usb/card.pdf, but it took too long to draw and may be empty. Look at it, and make it again. Use “Print a recovery card” above instead — the old card no longer opens this passphrase.',
  ],
  [
    'the folder refused',
    changed,
    { failure: 'That folder is shared.' },
    'Keep the old card until Tuesday. The new recovery card was not saved. That folder is shared. Use “Print a recovery card” above instead — the old card no longer opens this passphrase.',
  ],
])('with %s it says that the passphrase changed, and what is missing', (_, change, newCard, sentence) => {
  expect(changeOutcome(change, newCard)).toEqual({ answer: `The passphrase changed. ${sentence}` });
});
