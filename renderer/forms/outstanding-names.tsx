import type { FormEntry } from '#shared/forms/replies';
import { isOutstanding } from '#shared/forms/status';
import { Disclosure } from '../common/disclosure';

/** Names to copy into a message to the families, or onto a note for the door. */
export function OutstandingNames({ entries }: { entries: readonly FormEntry[] }) {
  const names = entries.filter(({ status }) => isOutstanding(status)).map(({ name }) => name);
  if (names.length === 0) return <p>Everyone has returned this one.</p>;
  const title = `${names.length} still to come back — copy-ready`;
  return (
    <Disclosure title={title} open>
      <textarea
        aria-label={title}
        readOnly
        rows={Math.min(names.length + 1, 8)}
        value={names.join(', ')}
        onFocus={(event) => event.currentTarget.select()}
      />
    </Disclosure>
  );
}
