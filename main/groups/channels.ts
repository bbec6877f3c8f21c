import type { GroupsReplies } from '#shared/groups/replies';
import type { Handlers } from '#shared/ipc/contract';
import { requireDb } from '../state';
import { groupsRoster } from './roster';

export const groupsChannels = {
  'groups:roster': ({ sectionId, date }) => ({ students: groupsRoster(requireDb(), sectionId, date) }),
} satisfies Handlers<keyof GroupsReplies>;
