import type { AdminReplies } from '#shared/admin/replies';
import type { Handlers } from '#shared/ipc/contract';
import { requireDb } from '../state';
import { listCollections } from './collections';
import { listDeposits, markDeposited, pendingDeposit } from './deposits';
import { createFromInsight, todosForInsights } from './insight-todos';
import * as ledger from './ledger';
import { chargeStudents, createCollection } from './opening-charges';
import * as pd from './pd';
import { createCategory, listCategories, seedCategoriesOnce } from './pd-categories';
import { sweep } from './sweep';
import {
  completeTodo,
  createTodo,
  listTodos,
  namesFor,
  overdueCount,
  reopenTodo,
  updateTodo,
  voidTodo,
} from './todos';

export const adminChannels = {
  'todo:list': (asked) => {
    const todos = listTodos(requireDb(), asked);
    return { todos, students: namesFor(requireDb(), asked.yearId, todos), asOf: asked.asOf };
  },
  'todo:create': (todo) => ({ todo: createTodo(requireDb(), todo) }),
  'todo:update': ({ todoId, ...changes }) => ({ todo: updateTodo(requireDb(), todoId, changes) }),
  'todo:complete': ({ todoId, at }) => completeTodo(requireDb(), todoId, at),
  'todo:reopen': ({ todoId }) => ({ todo: reopenTodo(requireDb(), todoId) }),
  'todo:void': ({ todoId, reason }) => {
    voidTodo(requireDb(), todoId, reason);
    return { ok: true };
  },
  'todo:sweep': ({ yearId }) => sweep(requireDb(), yearId),
  'todo:from-insight': (insight) => ({ todo: createFromInsight(requireDb(), insight) }),
  'todo:for-insights': ({ occurrenceKeys }) => ({
    states: Object.fromEntries(todosForInsights(requireDb(), occurrenceKeys)),
  }),
  'todo:overdue-count': (asked) => ({ count: overdueCount(requireDb(), asked) }),

  'money:collections': ({ yearId }) => ({ collections: listCollections(requireDb(), yearId) }),
  'money:create-collection': (draft) => ({ collection: createCollection(requireDb(), draft) }),
  'money:charge-students': ({ collectionId, asOf }) => chargeStudents(requireDb(), collectionId, asOf),
  'money:standings': ({ collectionId, asOf }) => ledger.standingsAndTotals(requireDb(), collectionId, asOf),
  'money:add-entry': (entry) => ({ entry: ledger.addEntry(requireDb(), entry) }),
  'money:void-entry': ({ entryId, reason }) => ({ entry: ledger.voidEntry(requireDb(), entryId, reason) }),
  'money:pending-deposit': ({ collectionId }) => pendingDeposit(requireDb(), collectionId),
  'money:mark-deposited': (envelope) => ({ deposit: markDeposited(requireDb(), envelope) }),
  'money:deposits': ({ yearId }) => ({ deposits: listDeposits(requireDb(), yearId) }),

  'pd:categories': ({ includeRetired }) => {
    seedCategoriesOnce(requireDb());
    return { categories: listCategories(requireDb(), includeRetired) };
  },
  'pd:create-category': ({ name }) => ({ category: createCategory(requireDb(), name) }),
  'pd:entries': (range) => ({ entries: pd.listEntries(requireDb(), pd.rangeOf(range)) }),
  'pd:add-entry': (entry) => ({ entry: pd.addEntry(requireDb(), entry) }),
  'pd:void-entry': ({ entryId, reason }) => {
    pd.voidEntry(requireDb(), entryId, reason);
    return { ok: true };
  },
  'pd:attach-certificate': ({ entryId, attachmentId }) => ({
    entry: pd.attachCertificate(requireDb(), entryId, attachmentId),
  }),
  'pd:windows': () => ({ windows: pd.listWindows(requireDb()) }),
  'pd:create-window': (window) => ({ window: pd.createWindow(requireDb(), window) }),
  'pd:remove-window': ({ windowId }) => {
    pd.removeWindow(requireDb(), windowId);
    return { ok: true };
  },
  'pd:summary': (range) => ({ summary: pd.summary(requireDb(), pd.rangeOf(range)) }),
} satisfies Handlers<keyof AdminReplies>;
