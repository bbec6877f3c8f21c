import type { Plugin } from 'esbuild';

export const onlyUsedIcons: Plugin;
