import type { DocumentsReplies } from '#shared/documents/replies';
import type { Handlers } from '#shared/ipc/contract';
import { type DocumentScope, documentFreshness } from '../print';
import { PULLOUT_SUB_WATCH, PULLOUT_TEACHER_WATCH } from '../pullout';
import { requireDb } from '../state';
import { SUPPORT_CARD_WATCH } from '../support';
import { batchRoster } from './batch';
import { makeClassSet } from './class-set';
import { finaliseComment, getComment, listComments, saveComment } from './comments';

const BINDER_WATCHES = {
  'support-card': SUPPORT_CARD_WATCH,
  'pullout-sub': PULLOUT_SUB_WATCH,
  'pullout-teacher': PULLOUT_TEACHER_WATCH,
};

export const documentsChannels = {
  'documents:binder-freshness': ({ document, studentId = '', sectionId = '', yearId, today }) => {
    const scope: DocumentScope =
      document === 'support-card'
        ? { kind: 'student', id: studentId, yearId }
        : { kind: 'section', id: sectionId, yearId };
    return { freshness: documentFreshness(requireDb(), BINDER_WATCHES[document], scope, today) };
  },

  'documents:comment': ({ studentId, gradingPeriodId, kind }) => ({
    comment: getComment(requireDb(), studentId, gradingPeriodId, kind) ?? null,
  }),
  'documents:save-comment': (comment) => ({ comment: saveComment(requireDb(), comment) }),
  'documents:comments': ({ gradingPeriodId, kind }) => ({
    comments: listComments(requireDb(), gradingPeriodId, kind),
  }),
  'documents:finalise-comment': ({ commentId }) => ({ comment: finaliseComment(requireDb(), commentId) }),

  'documents:batch-roster': ({ sectionId, asOf }) => ({
    students: batchRoster(requireDb(), sectionId, asOf),
  }),
  'documents:batch': makeClassSet,
} satisfies Handlers<keyof DocumentsReplies>;
