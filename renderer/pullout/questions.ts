import { IPC } from '#shared/ipc/channels';
import type { PulloutSchedule } from '#shared/pullout/replies';
import type { AskRequest } from '../common/ask-panel';
import { invokeMain } from '../common/client';
import { limitsOf } from '../common/limits';
import { nameWithChild } from './sentences';

/** The questions to the teacher before a pull-out, or a child's place in one, is ended or removed. */

export const endService = (service: PulloutSchedule): AskRequest<'lastDay'> => ({
  aria: 'Ending a pull-out service',
  title: `End ${nameWithChild(service)}`,
  keeps:
    'Ending keeps what already happened — “she was in this until February” stays true and stays on the record. Nothing is taken away.',
  changes: ['No sessions are scheduled after the day you give.'],
  fields: [{ id: 'lastDay', kind: 'date', label: 'What was the last day?', missing: 'the last day' }],
  confirm: 'End it on that day',
  run: ({ lastDay }) => invokeMain(IPC.pulloutEndService, { serviceId: service.id, lastDay }),
});

export const removeSchedule = (schedule: PulloutSchedule): AskRequest<'why'> => ({
  aria: 'Removing a pull-out from the record',
  title: `Remove ${nameWithChild(schedule)}`,
  keeps:
    'It stays in the record with your reason beside it, so a printed schedule that carried it can still be explained. It stops appearing on this screen and in the timetable.',
  fields: [
    {
      id: 'why',
      kind: 'long',
      label: 'Why is this pull-out coming off?',
      missing: 'a reason',
      ...limitsOf(IPC.pulloutVoidGroup, 'reason'),
    },
  ],
  confirm: 'Remove it from the record',
  run: ({ why }) =>
    schedule.scope === 'group'
      ? invokeMain(IPC.pulloutVoidGroup, { groupId: schedule.id, reason: why.trim() })
      : invokeMain(IPC.pulloutVoidService, { serviceId: schedule.id, reason: why.trim() }),
});

export const endPlace = (memberId: string, goesBy: string): AskRequest<'lastDay'> => ({
  aria: 'Ending a child’s place in a group',
  title: `End ${goesBy}’s place in this group`,
  keeps:
    'The record of their time in the group stays exactly as it is. This is not the same as removing them, which is for a place that should never have existed.',
  changes: ['They are not expected at sessions after the day you give.'],
  fields: [{ id: 'lastDay', kind: 'date', label: 'What was their last day?', missing: 'the last day' }],
  confirm: 'End their place on that day',
  run: ({ lastDay }) => invokeMain(IPC.pulloutEndMembership, { memberId, lastDay }),
});

/** `warning` is the sentence with which the main process refuses a removal that the teacher has not confirmed yet. */
export const removePlace = (memberId: string, goesBy: string, warning: string): AskRequest<never> => ({
  aria: 'Removing a child’s place in a group',
  title: `Remove ${goesBy}’s place in this group`,
  keeps: warning,
  fields: [],
  confirm: 'Remove it',
  cancel: 'Leave it as it is',
  run: () => invokeMain(IPC.pulloutRemoveMembership, { memberId, confirmed: true }),
});
