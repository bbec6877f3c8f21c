import type { Reply } from '#shared/ipc/contract';
import { Notice } from '../common/notice';

interface FreshnessProps {
  packet: Reply<'sub:packet-freshness'>['freshness'] | undefined;
  kit: Reply<'sub:kit-freshness'>['freshness'] | undefined;
}

/** Whether what lies in the folder and on the shelf still says what the records say. */
export function Freshness({ packet, kit }: FreshnessProps) {
  if (!packet || !kit) return null;
  if (!packet.stale && !kit.stale)
    return (
      <p className="hint">
        The packet in the folder and the emergency kit are both current — nothing either of them shows has
        changed since it was printed.
      </p>
    );
  return (
    <>
      {packet.stale && (
        <Notice kind="warn">
          <b>Sub packet</b> ·{' '}
          {packet.state === 'never-printed'
            ? 'No packet has been printed for the folder yet. If somebody rings in sick tomorrow, there is nothing on the shelf.'
            : packet.reason}
        </Notice>
      )}
      {kit.stale && (
        <Notice kind="warn">
          <b>Emergency kit</b> · {kit.reason}
        </Notice>
      )}
    </>
  );
}
