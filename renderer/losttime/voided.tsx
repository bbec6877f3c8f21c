import type { VoidedLostTime } from '#shared/losttime/replies';
import { formatMinutes, UNCATEGORISED } from '#shared/losttime/totals';

/** Lists the voided entries with their reasons. */
export function LostTimeVoided({ entries }: { entries: readonly VoidedLostTime[] }) {
  if (entries.length === 0) return null;
  return (
    <section className="card">
      <h2>Removed</h2>
      <ul className="rows">
        {entries.map(({ id, date, categoryName, voidReason, minutes }) => (
          <li key={id}>
            <div>
              <b>{date}</b> · <bdi>{categoryName || UNCATEGORISED}</bdi>
              <p className="hint">{voidReason}</p>
            </div>
            <span className="hint">{formatMinutes(minutes)} — not counted</span>
          </li>
        ))}
      </ul>
    </section>
  );
}
