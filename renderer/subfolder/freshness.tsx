import type { Reply } from '#shared/ipc/contract';
import { Notice } from '../common/notice';

interface FreshnessProps {
  packet: Reply<'sub:packet-freshness'>['freshness'] | undefined;
  kit: Reply<'sub:kit-freshness'>['freshness'] | undefined;
  today: string;
}

/** Tells whether the printed packet and emergency kit are out of date, and for which day the packet was printed. */
export function Freshness({ packet, kit, today }: FreshnessProps) {
  if (!packet || !kit) return null;
  const { asOf, reason } = packet;
  const dayIsOver = asOf !== null && asOf < today;
  const printedFor = `It was printed for ${asOf}${dayIsOver ? ', and that day is over' : ''}.`;
  const isPacketOld = packet.stale || dayIsOver;
  if (!isPacketOld && !kit.stale)
    return (
      <Notice>
        The packet in the folder and the emergency kit are both current — nothing either of them shows has
        changed since it was printed. The packet is for {asOf}.
      </Notice>
    );
  return (
    <Notice kind="warn">
      {isPacketOld && (
        <p>
          <b>Sub packet</b> ·{' '}
          {asOf === null
            ? 'No packet has been printed for the folder yet. If somebody rings in sick tomorrow, there is nothing on the shelf.'
            : [reason, printedFor].filter(Boolean).join(' ')}
        </p>
      )}
      {kit.stale && (
        <p>
          <b>Emergency kit</b> · {kit.reason}
        </p>
      )}
    </Notice>
  );
}
