import type { NeedKind } from '#shared/seating/kinds';
import type { SeatingClash, SeatingRule } from '#shared/seating/replies';
import { counted } from '#shared/text/sentence';
import { clusterFor, type RandomSource } from '../groups';
import { asRules, keyOf, type NameOf, needSatisfied, ruleLabel } from './rules';
import { arrangeSeats, rulesInForce, type SeatingRequest } from './solver';

/** Explains why a class could not be seated, and what the teacher can change. Always returns at least one reason. */
export function diagnose(asked: SeatingRequest, rng: RandomSource, nameOf: NameOf): SeatingClash[] {
  const request = { ...asked, ...rulesInForce(asked) };
  const plain = [...tooFewSeats(request), ...groupsTooBig(request), ...contradictions(request, nameOf)];
  return plain.length > 0 ? plain : [withoutOneRule(request, rng, nameOf)];
}

const SEATS_FOR: [kind: NeedKind, words: string][] = [
  ['needs-front', 'seats near the front'],
  ['needs-aisle', 'aisle seats'],
  ['needs-door', 'seats near the door'],
];

function tooFewSeats({ needs, seats }: SeatingRequest): SeatingClash[] {
  return SEATS_FOR.flatMap(([kind, what]) => {
    const wanting = needs.filter((need) => need.kind === kind);
    const capacity = seats.filter((seat) => needSatisfied(kind, seat)).length;
    if (wanting.length <= capacity) return [];
    return {
      rules: asRules({ pairs: [], needs: wanting }),
      message: `${counted(wanting.length, 'student needs', 'students need')} ${what}, and this layout has ${capacity}. Add ${what} to the layout, or drop one of these.`,
    };
  });
}

function groupsTooBig({ pairs, seats }: SeatingRequest): SeatingClash[] {
  const together = pairs.filter(({ kind }) => kind === 'keep-together');
  const children = [...new Set(together.flatMap(({ a, b }) => [a, b]))];
  const largest = Math.max(0, ...seats.map(({ neighbours }) => neighbours.length + 1));
  return clusterFor(children, together)
    .filter((group) => group.length > largest)
    .map((group) => ({
      rules: asRules({ pairs: together.filter(({ a }) => group.includes(a)), needs: [] }),
      message: `${group.length} students must all sit together, and no group of seats in this layout seats more than ${largest} side by side.`,
    }));
}

function contradictions({ pairs }: SeatingRequest, nameOf: NameOf): SeatingClash[] {
  return pairs
    .filter(({ kind }) => kind === 'keep-apart')
    .flatMap((apart) => {
      const { a, b } = apart;
      const together = pairs.find(
        (pair) => pair.kind === 'keep-together' && [a, b].includes(pair.a) && [a, b].includes(pair.b),
      );
      if (!together) return [];
      return {
        rules: asRules({ pairs: [apart, together], needs: [] }),
        message: `${nameOf(a)} and ${nameOf(b)} are recorded as both keep-apart and keep-together.`,
      };
    });
}

/** Tries to seat the class without each rule in turn, to find those whose removal would help. */
function withoutOneRule(request: SeatingRequest, rng: RandomSource, nameOf: NameOf): SeatingClash {
  const rules = asRules(request);
  const culprits = rules.filter((dropped) => {
    const others = rules.filter((rule) => keyOf(rule) !== keyOf(dropped));
    return arrangeSeats({ ...request, ...asRequested(others) }, rng).ok;
  });
  if (culprits.length === 0)
    return {
      rules,
      message:
        'No arrangement satisfies every rule, and no single rule is to blame — they only conflict together. Try removing two, or add seats to the layout.',
    };
  const labels = culprits.map((rule) => ruleLabel(rule, nameOf)).join('; ');
  return {
    rules: culprits,
    message: `No arrangement satisfies every rule. Dropping any one of these would make it possible: ${labels}.`,
  };
}

const asRequested = (rules: SeatingRule[]) => ({
  pairs: rules.filter((rule) => rule.rule === 'pair'),
  needs: rules.filter((rule) => rule.rule === 'need'),
});
