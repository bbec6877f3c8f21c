import type { PairConstraint } from '#shared/groups/replies';
import type { NeedKind, OverrideKind } from '#shared/seating/kinds';
import type { NeedRule, SeatFact, SeatingRule, SeatingViolation } from '#shared/seating/replies';

/** Checks a seating against the rules of the class, and puts the rules into words. */

export type NameOf = (studentId: string) => string;

export interface Rules {
  pairs: PairConstraint[];
  needs: NeedRule[];
}

export function needSatisfied(kind: NeedKind, seat: SeatFact): boolean {
  if (kind === 'needs-front') return seat.isFront;
  if (kind === 'needs-aisle') return seat.isAisle;
  return seat.isNearDoor;
}

export const asRules = ({ pairs, needs }: Rules): SeatingRule[] => [
  ...pairs.map((pair): SeatingRule => ({ rule: 'pair', ...pair })),
  ...needs.map((need): SeatingRule => ({ rule: 'need', ...need })),
];

/** Returns a key that identifies a rule. The order of the two children does not matter. */
export const ruleKey = (kind: OverrideKind, studentA: string, studentB: string | null = null): string =>
  [kind, ...[studentA, studentB ?? ''].sort()].join(' ');

export const keyOf = (rule: SeatingRule): string =>
  rule.rule === 'pair' ? ruleKey(rule.kind, rule.a, rule.b) : ruleKey(rule.kind, rule.studentId);

/** Returns the rule as a sentence without a full stop. */
export function ruleLabel(rule: SeatingRule, nameOf: NameOf): string {
  if (rule.rule === 'pair') {
    const must = rule.kind === 'keep-apart' ? 'must be kept apart from' : 'must sit with';
    return `${nameOf(rule.a)} ${must} ${nameOf(rule.b)}`;
  }
  const needs = {
    'needs-front': 'needs to be near the front',
    'needs-aisle': 'needs an aisle seat',
    'needs-door': 'needs to be near the door',
  }[rule.kind];
  return `${nameOf(rule.studentId)} ${needs}`;
}

/** Returns the rules that a seating breaks. A rule about a child without a seat is not broken. */
export function violationsIn(
  seating: ReadonlyMap<string, string>,
  seatsById: ReadonlyMap<string, SeatFact>,
  rules: Rules,
  nameOf: NameOf,
): SeatingViolation[] {
  const seatOf = (studentId: string) => seatsById.get(seating.get(studentId) ?? '');
  return asRules(rules).flatMap((rule): SeatingViolation[] => {
    if (rule.rule === 'need') {
      const seat = seatOf(rule.studentId);
      if (!seat || needSatisfied(rule.kind, seat)) return [];
      return [{ rule, studentIds: [rule.studentId], message: `${ruleLabel(rule, nameOf)}.` }];
    }
    const [seat, other] = [seatOf(rule.a), seating.get(rule.b)];
    if (!seat || !other) return [];
    const together = seat.neighbours.includes(other);
    if (together === (rule.kind === 'keep-together')) return [];
    const meant = together ? 'be kept apart' : 'sit together';
    const message = `${nameOf(rule.a)} and ${nameOf(rule.b)} are meant to ${meant}.`;
    return [{ rule, studentIds: [rule.a, rule.b], message }];
  });
}
