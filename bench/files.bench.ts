import { randomBytes } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { BlobStore } from '../main/blobs/store';
import { createYear } from '../main/db/year';
import { attach } from '../main/files/filing';
import { search } from '../main/files/records';
import { withDatabase } from './database';
import { type Figure, median } from './figure';

const FILES = 500;

/** Measures one search of the Files screen, which searches again at every typed letter. */
export default function files(): Figure[] {
  const folder = mkdtempSync(join(tmpdir(), 'orvane-bench-'));
  try {
    return withDatabase((db) => {
      const blobs = new BlobStore(join(folder, 'blobs'), join(folder, 'open'), randomBytes(32), db);
      const year = createYear(db, { label: '2026–27', startDate: '2026-09-01', endDate: '2027-06-30' });
      const filing = { scope: { kind: 'year', yearId: year.id } as const, tags: ['trip', 'signed'] };
      for (let number = 0; number < FILES; number += 1)
        attach(db, blobs, randomBytes(2000), { name: `Slip ${number}.pdf`, mime: 'application/pdf' }, filing);
      const find = () => search(db, blobs, { text: 'slip 4' });
      return [{ what: `Search ${FILES} files`, value: median(20, find), mark: { atMost: 50 } }];
    });
  } finally {
    rmSync(folder, { recursive: true });
  }
}
