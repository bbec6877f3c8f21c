import { type MoneyKind, PAYMENT_METHODS, type PaymentMethod } from '#shared/admin/kinds';
import type { LedgerEntry } from '#shared/admin/replies';
import { IPC } from '#shared/ipc/channels';
import { dollarsToCents, formatCents } from '#shared/text/money';
import { todayIso } from '#shared/time';
import { invokeMain } from '../common/client';
import { useDraft } from '../common/draft';
import { EntryForm } from '../common/entry-form';
import { CHOOSE, ChoiceField, DateField, TextField, wordOptions } from '../common/fields';
import { limitsOf } from '../common/limits';
import { MoneyField } from '../common/number-fields';
import type { Press } from '../common/press';

/** The kinds of entry that the teacher can add. Charges are missing: the program makes them for the whole collection. */
const KINDS = ['payment', 'adjustment', 'waiver', 'refund'] as const satisfies MoneyKind[];

/** Cleared after each entry. The other fields keep their values for the next one. */
const CLEARED = { amount: '', reason: '', checkNumber: '' };

export const useEntryDraft = (studentId: string, collectionId: string) =>
  useDraft(
    `entry-${studentId}`,
    {
      ...CLEARED,
      kind: '' as (typeof KINDS)[number] | '',
      date: todayIso(),
      method: '' as PaymentMethod | '',
      refundsPaymentId: '',
    },
    collectionId,
  );

interface EntryFieldsProps {
  collectionId: string;
  studentId: string;
  entries: LedgerEntry[];
  draft: ReturnType<typeof useEntryDraft>;
  actions: Press;
}

/** The form for a new entry in a child's ledger, such as a payment. */
export function EntryFields({ collectionId, studentId, entries, draft: form, actions }: EntryFieldsProps) {
  const { draft, field, emptied } = form;
  const { kind, amount, date, method, checkNumber, reason, refundsPaymentId } = draft;
  const amountCents = dollarsToCents(amount);
  const isCheck = kind === 'payment' && method === 'check';
  const payments = entries.filter((entry) => entry.kind === 'payment' && !entry.voidedAt);
  // The payment that the teacher chose to refund may have been voided since.
  const refunded = payments.some(({ id }) => id === refundsPaymentId) ? refundsPaymentId : '';

  const refusal = !kind
    ? 'Say what happened — a payment, an adjustment, a waiver and a refund are four different things on a child’s standing.'
    : kind === 'payment' && !method
      ? 'Say how it was paid.'
      : amountCents === 0
        ? 'Type the amount and this will record it.'
        : null;

  const where = `record ${collectionId}`;
  const record = () =>
    actions.press(where, async () => {
      if (!kind) return;
      await invokeMain(IPC.moneyAddEntry, {
        ...{ collectionId, studentId, kind, amountCents, date },
        ...(kind === 'payment' && method && { method }),
        ...(isCheck && { checkNumber }),
        ...(reason.trim() && { reason }),
        ...(kind === 'refund' && refunded && { refundsPaymentId: refunded }),
      });
    });

  return (
    <EntryForm
      inCard
      refusal={refusal === null ? null : { sentence: refusal, focus: field('amount').id }}
      waitsForPress
      confirm="Record it"
      busy={actions.busy(where)}
      afterPress={actions.answerFor(where)}
      onSubmit={record}
      next={emptied(CLEARED)}
    >
      <div className="field-row">
        <ChoiceField label="What happened" choose={CHOOSE} options={wordOptions(KINDS)} {...field('kind')} />
        <MoneyField label="Amount" {...field('amount')} />
        <DateField label="On" {...field('date')} {...limitsOf(IPC.moneyAddEntry, 'date')} />
        {kind === 'payment' && (
          <ChoiceField
            label="How"
            choose={CHOOSE}
            options={wordOptions(PAYMENT_METHODS)}
            {...field('method')}
          />
        )}
        {isCheck && (
          <TextField
            label="Cheque number"
            {...field('checkNumber')}
            {...limitsOf(IPC.moneyAddEntry, 'checkNumber')}
          />
        )}
        {kind === 'refund' && (
          <ChoiceField
            label="Refunding which payment"
            choose={CHOOSE}
            options={payments.map((payment) => ({
              value: payment.id,
              label: `${payment.date} · ${formatCents(payment.amountCents)} · ${payment.method}`,
            }))}
            {...field('refundsPaymentId')}
            value={refunded}
          />
        )}
        {kind !== 'payment' && (
          <TextField
            className="long"
            label="Reason"
            {...field('reason')}
            {...limitsOf(IPC.moneyAddEntry, 'reason')}
          />
        )}
      </div>
    </EntryForm>
  );
}
