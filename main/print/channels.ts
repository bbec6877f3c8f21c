import type { Handlers } from '#shared/ipc/contract';
import type { PrintReplies } from '#shared/print/replies';
import { printTemplate } from './request';

export const printChannels = {
  'print:template': printTemplate,
} satisfies Handlers<keyof PrintReplies>;
