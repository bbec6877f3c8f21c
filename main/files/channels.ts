import type { FilesReplies } from '#shared/files/replies';
import type { Handlers } from '#shared/ipc/contract';
import { requireBlobs, requireDb, requirePlatform } from '../state';
import { mustFinish } from '../steps';
import { attachBetweenCalls } from './attaching';
import { chooseFiles } from './choosing';
import { addStudentLink, removeStudentLink } from './filing';
import { openAttachment, previewBytes } from './opening';
import { allTags, countFound, listForStudent, listRemoved, readAttachment, search } from './records';
import { destroyAttachment, voidAttachment } from './removal';
import { setTags } from './tags';

export const filesChannels = {
  'files:choose': async (filing) => ({ attachments: await chooseFiles(filing) }),
  'files:attach': async ({ bytes, name, mime, ...filing }) => ({
    attachment: await mustFinish(attachBetweenCalls(bytes, { name, mime }, filing)),
  }),
  'files:for-student': ({ studentId }) => ({
    attachments: listForStudent(requireDb(), requireBlobs(), studentId),
  }),
  'files:search': (query) => {
    const attachments = search(requireDb(), requireBlobs(), query);
    const isCut = attachments.length === query.limit && !query.text?.trim();
    return { attachments, count: isCut ? countFound(requireDb(), query) : attachments.length };
  },
  'files:tags': () => ({ tags: allTags(requireDb()) }),
  'files:set-tags': ({ attachmentId, tags = [] }) => {
    setTags(requireDb(), attachmentId, tags);
    return afterChange(attachmentId);
  },
  'files:add-student': ({ attachmentId, studentId }) => {
    addStudentLink(requireDb(), attachmentId, studentId);
    return afterChange(attachmentId);
  },
  'files:remove-student': ({ attachmentId, studentId }) => {
    removeStudentLink(requireDb(), attachmentId, studentId);
    return { ok: true };
  },
  'files:void': ({ attachmentId, reason }) => {
    voidAttachment(requireDb(), requireBlobs(), attachmentId, reason);
    return { ok: true };
  },
  'files:destroy': ({ attachmentId, reason }) =>
    destroyAttachment(requireDb(), requireBlobs(), attachmentId, reason),
  'files:removed': () => ({ attachments: listRemoved(requireDb(), requireBlobs()) }),
  'files:open': ({ attachmentId, ...options }) =>
    openAttachment(requireDb(), requireBlobs(), requirePlatform().viewer, attachmentId, options),
  'files:preview': ({ attachmentId }) => previewBytes(requireDb(), requireBlobs(), attachmentId),
} satisfies Handlers<keyof FilesReplies>;

const afterChange = (attachmentId: string) => ({
  attachment: readAttachment(requireDb(), requireBlobs(), attachmentId) ?? null,
});
