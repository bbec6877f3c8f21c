import { isBarredOn } from '#shared/family/pickup';
import type { AdultRecord, PickupView } from '#shared/family/replies';

interface NameAndBanProps {
  adult: Pick<AdultRecord, 'id' | 'name'>;
  bans: PickupView['bans'];
  date: string;
}

/**
 * For lists of adults whom the teacher may call or speak to. Shows the name, and whether the adult must not collect the
 * child on that date.
 */
export const NameAndBan = ({ adult: { id, name }, bans, date }: NameAndBanProps) => (
  <>
    <bdi>{name}</bdi> {isBarredOn(bans, id, date) && <span className="tag danger">DO NOT RELEASE</span>}
  </>
);
