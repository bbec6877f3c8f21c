import { formatCents } from '../text/money';
import { byText } from '../text/order';
import type { MoneyKind, PaymentMethod } from './kinds';
import type { DepositCandidate, LedgerEntry, MoneyTotals } from './replies';

/**
 * The rules of classroom money. A ledger has all entries of one child in one collection. No entry is ever edited: a wrong
 * one is voided with a reason, and stays visible.
 */

/** How each kind of entry changes what the family owes. A refund increases it: that money is owed again. */
const SIGN: Record<MoneyKind, 1 | -1> = { charge: 1, payment: -1, adjustment: 1, waiver: -1, refund: 1 };

export const effectOf = (kind: MoneyKind, amountCents: number): number => SIGN[kind] * amountCents;

/** Cash and checks go to the school office in an envelope. */
export const isPhysical = (method: PaymentMethod | null): boolean => method === 'cash' || method === 'check';

const sum = (amounts: number[]) => amounts.reduce((total, amount) => total + amount, 0);

type Ledger = readonly LedgerEntry[];

const live = (entries: Ledger) => entries.filter(({ voidedAt }) => voidedAt === null);

const amountOf = (entries: Ledger, kind: MoneyKind) =>
  sum(live(entries).flatMap((entry) => (entry.kind === kind ? [entry.amountCents] : [])));

/** Positive if the family owes money, negative if money is owed to the family. */
export const balanceOf = (entries: Ledger): number =>
  sum(live(entries).map(({ effectCents }) => effectCents));

export const collectedOf = (entries: Ledger): number =>
  amountOf(entries, 'payment') - amountOf(entries, 'refund');

export const refundsOf = (entries: Ledger, paymentId: string): LedgerEntry[] =>
  live(entries).filter(({ refundsPaymentId }) => refundsPaymentId === paymentId);

export const unrefundedRemainder = (entries: Ledger, payment: LedgerEntry): number =>
  payment.amountCents - sum(refundsOf(entries, payment.id).map(({ amountCents }) => amountCents));

const waiverCap = (entries: Ledger): number => Math.max(0, balanceOf(entries));

export interface EntryDraft {
  kind: MoneyKind;
  amountCents: number;
  method?: PaymentMethod | null;
  checkNumber?: string;
  reason?: string;
  refundsPaymentId?: string | null;
}

/** Returns the reasons why an entry cannot be added, as sentences. Empty if it can. */
export function problemsWith(draft: EntryDraft, entries: Ledger): string[] {
  const { kind, amountCents, reason } = draft;
  if (!Number.isSafeInteger(amountCents)) return ['An amount is a whole number of cents.'];

  const problems: string[] = [];
  if (kind === 'adjustment') {
    if (amountCents === 0) problems.push('An adjustment of nothing is not an adjustment.');
  } else if (amountCents <= 0) problems.push('An amount has to be more than nothing.');

  problems.push(...methodProblems(draft));

  const needsReason = kind === 'adjustment' || kind === 'waiver' || kind === 'refund';
  if (needsReason && !reason?.trim())
    problems.push(`${kind === 'adjustment' ? 'An' : 'A'} ${kind} needs a reason.`);

  const cap = waiverCap(entries);
  if (kind === 'waiver' && amountCents > cap)
    problems.push(`A waiver cannot be more than what is owed (${formatCents(cap)} outstanding).`);

  return [...problems, ...refundProblems(draft, entries)];
}

function methodProblems({ kind, method, checkNumber }: EntryDraft): string[] {
  if (kind !== 'payment') return method ? ['Only a payment has a method.'] : [];
  const problems = method ? [] : ['A payment needs a method: cash, check or online.'];
  const hasNumber = Boolean(checkNumber?.trim());
  if (method === 'check' && !hasNumber)
    problems.push('A check payment needs its number — the office envelope lists them.');
  if (method !== 'check' && hasNumber) problems.push('Only a check payment carries a check number.');
  return problems;
}

function refundProblems({ kind, amountCents, refundsPaymentId }: EntryDraft, entries: Ledger): string[] {
  if (kind !== 'refund') return refundsPaymentId ? ['Only a refund names a payment.'] : [];
  if (!refundsPaymentId) return ['A refund has to name the payment it refunds.'];
  const payment = entries.find((entry) => entry.id === refundsPaymentId && entry.kind === 'payment');
  if (!payment) return ['That is not a payment on this ledger.'];
  if (payment.voidedAt) return ['That payment has been voided. A refund cannot be linked to it.'];
  const left = unrefundedRemainder(entries, payment);
  return amountCents > left ? [`That payment has only ${formatCents(left)} left to refund.`] : [];
}

/** Returns the reason why an entry cannot be voided, or null if it can. */
export function voidRefusal(entry: LedgerEntry, entries: Ledger, isDeposited: boolean): string | null {
  if (entry.voidedAt) return 'That entry is already voided.';
  if (isDeposited)
    return 'That entry is inside a deposit that has already been marked, and a deposit record never changes. Record a correction instead — an adjustment, or a refund against the payment.';
  const refunds = refundsOf(entries, entry.id).length;
  if (refunds === 0) return null;
  return `Void the ${refunds === 1 ? 'refund' : `${refunds} refunds`} against this payment first, then void the payment.`;
}

/** Returns the payments by cash or check that are not in a deposit yet. `netCents` is the payment less its refunds. */
export function depositCandidates(entries: Ledger, deposited: ReadonlySet<string>): DepositCandidate[] {
  return live(entries)
    .filter((payment) => isPhysical(payment.method) && !deposited.has(payment.id))
    .map((payment) => {
      const refunds = refundsOf(entries, payment.id).filter(({ id }) => !deposited.has(id));
      const refunded = sum(refunds.map(({ amountCents }) => amountCents));
      return { payment, refunds, netCents: payment.amountCents - refunded };
    })
    .filter(({ netCents }) => netCents > 0)
    .sort((a, b) => byText(a.payment.date, b.payment.date) || byText(a.payment.id, b.payment.id));
}

export const depositTotal = (candidates: readonly DepositCandidate[]): number =>
  sum(candidates.map(({ netCents }) => netCents));

/** Returns the totals of a collection. `ledgers` has the ledger of each child. */
export function totalsFor(ledgers: readonly Ledger[]): MoneyTotals {
  const owing = ledgers.map(balanceOf).filter((balance) => balance > 0);
  return {
    chargedCents: sum(ledgers.map((entries) => amountOf(entries, 'charge'))),
    collectedCents: sum(ledgers.map(collectedOf)),
    outstandingCents: sum(owing),
    outstandingStudents: owing.length,
    settledStudents: ledgers.length - owing.length,
  };
}
