import type { RememberedList } from '#shared/exam-import/replies';
import { examClassHeading, notThisChild, notThisChildIn } from '#shared/exam-import/sentences';
import { countOf, numbered } from './offers';

/** Returns a label for the button that retires each match. No two are the same, even if two matches look alike. */
export function retireButtonLabels({ classes }: RememberedList): ReadonlyMap<string, string> {
  const matches = classes.flatMap(({ name, term, live }) =>
    live.map(({ linkId, fileName, studentName }) => ({
      linkId,
      plain: notThisChild(fileName, studentName),
      inClass: notThisChildIn(fileName, studentName, examClassHeading(name, term)),
    })),
  );
  const total = countOf(matches.map(({ plain }) => plain));
  const labels = numbered(
    matches.map(({ plain, inClass }) => (total(plain) === 1 ? plain : inClass)),
    '…',
  );
  return new Map(matches.map(({ linkId }, index) => [linkId, labels[index] ?? '']));
}
