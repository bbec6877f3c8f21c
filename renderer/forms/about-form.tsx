import type { Completion, Form } from '#shared/forms/replies';
import { formatCents } from '#shared/text/money';
import { daysBetween } from '#shared/time';
import { Bar } from '../common/bars';

/** Such as " · needs a signature · $4.50", for the end of a line. */
export const whatItAsks = ({ needsSignature, amountCents }: Pick<Form, 'needsSignature' | 'amountCents'>) =>
  `${needsSignature ? ' · needs a signature' : ''}${amountCents === null ? '' : ` · ${formatCents(amountCents)}`}`;

export function OverdueTag({ dueDate, today }: { dueDate: string; today: string }) {
  const days = daysBetween(dueDate, today);
  return (
    <span className="tag warn">
      overdue by {days} {days === 1 ? 'day' : 'days'}
    </span>
  );
}

export function FormCompletionBar({ percent, returned, applicable, excused, notApplicable }: Completion) {
  const notCounted = excused + notApplicable;
  return (
    <span className="completion">
      {/* If nobody has to return the form, `percent` is 100, but the bar stays empty. */}
      <Bar percent={applicable && percent} title={`${returned} of ${applicable}`} />
      <span>
        <b>
          {returned}/{applicable}
        </b>{' '}
        back{notCounted > 0 && ` · ${notCounted} not counted`}
      </span>
    </span>
  );
}
