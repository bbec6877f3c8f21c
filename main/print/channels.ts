import type { Handlers } from '#shared/ipc/contract';
import type { PrintReplies } from '#shared/print/replies';
import { type BuildDocument, printTemplate } from './request';

export const printChannels = (build: BuildDocument) =>
  ({
    'print:template': (request) => printTemplate(build, request),
  }) satisfies Handlers<keyof PrintReplies>;
