import { isBarredOn } from '#shared/family/pickup';
import type { AdultRecord, PickupView } from '#shared/family/replies';

interface NameAndBanProps {
  adult: Pick<AdultRecord, 'id' | 'name'>;
  bans: PickupView['bans'];
  date: string;
}

/** An adult whom she can ring or speak to, and whether the child must not be released to them on that day. */
export const NameAndBan = ({ adult: { id, name }, bans, date }: NameAndBanProps) => (
  <>
    <bdi>{name}</bdi> {isBarredOn(bans, id, date) && <span className="tag danger">DO NOT RELEASE</span>}
  </>
);
