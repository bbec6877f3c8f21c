import { EXAMPLE_REFUSED, isTheExample, passphraseLongEnough } from '#shared/crypto/passphrase';
import type { Reply } from '#shared/ipc/contract';
import type { FormRefusal } from '../common/missing-fields';
import {
  arrivedWhole,
  backupFolderWarning,
  type DocumentReply,
  describeDelivery,
  wasDelivered,
} from '../common/print-or-save';

export interface PassphraseFields {
  current: string;
  next: string;
  again: string;
}

/** Returns why the passphrase cannot be changed yet, and the field to correct. Null if it can. */
export function changeRefusal({ current, next, again }: PassphraseFields): FormRefusal | null {
  if (current === '')
    return {
      sentence: 'Type the passphrase you use now, so Orvane knows it is you making the change.',
      focus: 'cur',
    };
  if (!passphraseLongEnough(next))
    return {
      sentence:
        'The new one is a little short to be the only way back into your data. Four words you will remember gets you there.',
      focus: 'new',
    };
  if (isTheExample(next)) return { sentence: EXAMPLE_REFUSED, focus: 'new' };
  if (again === '')
    return {
      sentence: 'Type the new passphrase a second time, so a slip of the keyboard cannot lock you out.',
      focus: 'new2',
    };
  if (again !== next)
    return { sentence: 'The two do not match yet. Check the second one against the first.', focus: 'new2' };
  return null;
}

type Change = Reply<'settings:change-passphrase'>;
export type Outcome = { notice: string } | { answer: string };

/**
 * Returns what the teacher reads after her passphrase has changed. If all went well, this is a notice. If the backup or the
 * new card is missing, it is an answer beside the form, which also says what went well. `card` is the reply to saving the
 * new card, or the reason why that failed.
 */
export function changeOutcome(
  { backup, guidance }: Change,
  card: DocumentReply | { failure: string },
): Outcome {
  const good: string[] = [];
  const problems: string[] = [];

  if ('failure' in card) {
    problems.push(noNewCard('was not saved', card.failure));
  } else if (card.cancelled) {
    problems.push(
      'No new recovery card was saved. The old card no longer opens this passphrase — save one with “Save a recovery card as a PDF…” above, or print one.',
    );
  } else if (arrivedWhole(card)) {
    good.push(
      `The new recovery card was saved to ${card.delivery?.savedTo}. ${backupFolderWarning(card)}It is not a card until it is off this computer — move it to a USB stick, or print it.`,
    );
  } else {
    const what = wasDelivered(card) ? 'may not be whole' : 'was not saved';
    problems.push(noNewCard(what, describeDelivery(card)));
  }

  if (!('published' in backup) || guidance === null) {
    const why = 'skipped' in backup ? `${backup.skipped} ` : '';
    problems.push(
      `No backup was made, so every backup you have still opens only with your OLD passphrase. ${why}Keep the old card until you have made one.`,
    );
  } else {
    good.unshift(guidance);
  }
  if (problems.length > 0) return { answer: ['The passphrase changed.', ...good, ...problems].join(' ') };
  return { notice: good.join('\n\n') };
}

const noNewCard = (what: string, why: string) =>
  `The new recovery card ${what}. ${why} Use “Print a recovery card” above instead — the old card no longer opens this passphrase.`;
