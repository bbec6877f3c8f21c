/*
 * Connects the `forms:` channels to the functions that read and write forms. Apart from
 * `makeReminders`, which is registered as it stands, the handlers take the fields out of the
 * payload, ask `requireDb` for the database at the time of the call, and wrap the result in an
 * object.
 */
import type { FormsReplies } from '#shared/forms/replies';
import { completionOf } from '#shared/forms/status';
import type { Handlers } from '#shared/ipc/contract';
import { requireDb } from '../state';
import { formRoster, listForms, outstandingFor, overdueCount, owedBy } from './lists';
import { markAllReturned, setStatus } from './marks';
import { createForm, updateForm, voidForm } from './records';
import { makeReminders } from './reminders';

/**
 * `satisfies` makes the compiler check the handlers against the channels in `FormsReplies`, while
 * the constant keeps its own inferred type.
 */
export const formsChannels = {
  'forms:list': ({ yearId, asOf, sectionId }) => ({ forms: listForms(requireDb(), yearId, asOf, sectionId) }),
  'forms:create': (draft) => ({ form: createForm(requireDb(), draft) }),
  'forms:update': (changes) => ({ form: updateForm(requireDb(), changes) }),
  'forms:void': ({ formId, reason }) => {
    voidForm(requireDb(), formId, reason);
    return { ok: true };
  },

  'forms:roster': ({ formId, asOf }) => {
    const roster = formRoster(requireDb(), formId, asOf);
    // Counted from the roster just read, so the totals match the rows, also for a given `asOf`.
    return { roster, completion: completionOf(roster) };
  },
  'forms:set-status': ({ formId, studentId, status, at }) => ({
    entry: setStatus(requireDb(), formId, studentId, status, at),
  }),
  'forms:mark-all-returned': ({ formId, at }) => ({ changed: markAllReturned(requireDb(), formId, at) }),
  'forms:outstanding': ({ formId, asOf }) => ({ students: outstandingFor(requireDb(), formId, asOf) }),
  'forms:owed-by': ({ studentId, yearId, asOf }) => ({ owed: owedBy(requireDb(), studentId, yearId, asOf) }),
  'forms:overdue-count': ({ yearId, asOf }) => ({ count: overdueCount(requireDb(), yearId, asOf) }),
  'forms:batch-reminders': makeReminders,
} satisfies Handlers<keyof FormsReplies>;
