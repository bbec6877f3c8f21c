import { expect, test } from 'vitest';
import { drawPdf } from './pdf';
import type { Session } from './pipe';

test('a paper is drawn also when the memory has no room for its file', async () => {
  const send = async (command: string, options: { transferMode?: string }) => {
    if (command === 'IO.read') throw new Error('Read failed');
    if (options.transferMode) return { stream: '1' };
    return { data: btoa('%PDF') };
  };
  const paper = { pageSize: 'Letter', marginInches: 0.5, printBackground: true } as const;
  expect(Buffer.from(await drawPdf({ send } as unknown as Session, paper)).toString()).toBe('%PDF');
});
