import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { describe, expect, it, onTestFinished } from 'vitest';
import { formatKeepUntil, newestArchiveAt } from '#shared/backup/dates';
import type { ArchiveListing } from './archive';
import {
  archiveKey,
  ledgerPath,
  partitionByProvenance,
  readLedger,
  recordWritten,
  writeLedger,
} from './ledger';
import {
  isoWeekKey,
  keptForTheirCard,
  oldCardGuidance,
  oldPassphraseHorizon,
  oldPassphraseWorld,
  planRetention,
  pruneArchives,
} from './retention';

/** Returns an archive that was made at this local date and time in 2026. `when` is also its file name. */
function archive(when: string, slotBSalt: string | undefined = 'now'): ArchiveListing {
  const createdAt = new Date(`2026-${when.includes('T') ? when : `${when}T12:00`}`);
  return { filename: when, path: `/backups/${when}`, createdAt, schemaVersion: 30, bytes: 1, slotBSalt };
}
const days = (month: string, from: number, to: number) =>
  Array.from({ length: to - from + 1 }, (_, index) =>
    archive(`${month}-${String(from + index).padStart(2, '0')}`),
  );
const NOW = new Date('2026-06-30T12:00');
const kept = (archives: ArchiveListing[], justWritten?: string, salt?: string, now = NOW) =>
  planRetention(archives, now, justWritten, salt).keep.map(({ filename }) => filename);

describe('retention keeps', () => {
  it('one archive a day for a week, and one a week before that', () => {
    // 2 to 22 February 2026 are three whole weeks, Monday to Sunday.
    expect(kept(days('02', 2, 22))).toEqual(
      ['22', '21', '20', '19', '18', '17', '16', '15', '08'].map((day) => `02-${day}`),
    );
  });

  it('no weekly archive for a week that the days already reach into', () => {
    // The last seven days are Wednesday the 11th to Tuesday the 17th.
    expect(kept(days('02', 2, 17))).toEqual(
      ['17', '16', '15', '14', '13', '12', '11', '08'].map((day) => `02-${day}`),
    );
  });

  it('the newest of each local day, the one just written, and always something', () => {
    const midnight = [archive('02-03T00:01'), archive('02-02T23:59'), archive('02-02T08:00')];
    expect(kept(midnight)).toEqual(['02-03T00:01', '02-02T23:59']);
    expect(kept(midnight, '02-02T08:00')).toHaveLength(3);
    expect(kept([archive('01-01')])).toEqual(['01-01']);
    expect(kept([])).toEqual([]);
  });

  it('what is dated later than now, for which no other has to go', () => {
    const past = days('02', 2, 22);
    const ahead = days('09', 1, 20);
    expect(kept([...ahead, ...past])).toEqual([...ahead.map((one) => one.filename).reverse(), ...kept(past)]);
  });

  it('the last archive that an earlier recovery card opens, until the day it is promised for', () => {
    const archives = [archive('03-01T15:00'), archive('03-01T10:00', 'old'), archive('03-01T09:00', 'old')];
    const horizon = oldPassphraseHorizon(new Date('2026-03-01T10:00'));
    expect(horizon).toEqual(new Date(2026, 3, 5, 23, 59, 59, 999));
    expect(kept(archives, undefined, 'now', horizon)).toEqual(['03-01T15:00', '03-01T10:00']);
    expect(kept(archives, undefined, 'now', new Date(horizon.getTime() + 1))).toEqual(['03-01T15:00']);
    expect([...keptForTheirCard(archives, 'now', horizon)]).toEqual([['03-01T10:00', horizon]]);
    expect(
      kept([archive('03-01T15:00'), { ...archive('03-01T10:00'), slotBSalt: undefined }], undefined, 'now'),
    ).toHaveLength(1);
  });
});

it.each([
  ['2026-01-01', '2026-W01'],
  ['2027-01-01', '2026-W53'],
  ['2024-12-30', '2025-W01'],
  ['2026-10-18', '2026-W42'],
])('%s lies in %s', (day, week) => {
  expect(isoWeekKey(new Date(`${day}T12:00`))).toBe(week);
});

describe('what the teacher reads about her old card', () => {
  const until = formatKeepUntil(oldPassphraseHorizon(archive('03-02').createdAt));
  it.each([
    [[archive('03-01')], 'No backups from before this change remain on hand'],
    [
      [archive('03-02', 'old')],
      `1 backup from before this change is on hand and opens only with the OLD passphrase — keep the old recovery card until ${until}. Orvane will not remove it before then`,
    ],
    [
      [archive('03-02', 'old'), archive('03-01', 'old')],
      `2 backups from before this change are on hand and open only with the OLD passphrase — keep the old recovery card until ${until}. Orvane will not remove the newest of them before then`,
    ],
    [
      [archive('03-01', 'older'), archive('03-02', 'old')],
      `earlier passphrases — 2 different ones. Keep each earlier recovery card until the date beside its backup on the Backups list; the latest of those is ${until}.`,
    ],
  ])('%#', (archives, sentence) => {
    expect(oldCardGuidance(oldPassphraseWorld(archives, 'now'))).toContain(sentence);
  });
});

describe('the record of what this installation wrote', () => {
  const folder = () => {
    const path = mkdtempSync(join(tmpdir(), 'orvane-ledger-'));
    onTestFinished(() => rmSync(path, { recursive: true, force: true }));
    return path;
  };

  it('is all that is ever deleted, and one archive that cannot be deleted stops nothing', () => {
    const backups = folder();
    const [ours, foreign, stuck, last] = ['ours', 'foreign', 'stuck', 'last'].map((filename) => {
      const path = join(backups, filename);
      writeFileSync(path, '');
      return { ...archive('01-01'), filename, path };
    }) as [ArchiveListing, ArchiveListing, ArchiveListing, ArchiveListing];
    const ledger = [ours, stuck, last].reduce(
      (set, { path }) => recordWritten(set, path),
      new Set<string>() as ReadonlySet<string>,
    );
    const held = { ...stuck, path: `${stuck.path}/` };
    const outcome = pruneArchives({ keep: [], prune: [ours, foreign, held, last] }, ledger);
    expect(outcome).toEqual({ deleted: ['ours', 'last'], refused: ['foreign'] });
    expect(readdirSync(backups)).toEqual(['foreign', 'stuck']);
  });

  it('reads back, and proves nothing when it is damaged', () => {
    const dataDir = folder();
    writeLedger(dataDir, new Set(['/b', '/a']));
    expect(readFileSync(ledgerPath(dataDir), 'utf8')).toBe(
      '{\n  "v": 1,\n  "paths": [\n    "/a",\n    "/b"\n  ]\n}',
    );
    expect(readLedger(dataDir)).toEqual(new Set(['/a', '/b']));
    for (const [text, paths] of [
      ['{"v":1,"paths":[5,"","/a/../b"]}', ['/b']],
      ['{"v":2,"paths":["/a"]}', []],
      ['{"v":1,"paths":{}}', []],
      ['{"v":1,"pa', []],
    ] as const) {
      writeFileSync(ledgerPath(dataDir), text);
      expect([...readLedger(dataDir)]).toEqual(paths);
    }
  });

  it('knows its archives by their place, however Windows spells it', () => {
    const ledger = recordWritten(new Set(), 'D:\\Backups\\A.orvbak', 'win32');
    const listing = { ...archive('01-01'), path: 'd:\\backups\\\\a.ORVBAK' };
    expect(partitionByProvenance([listing], ledger, 'win32').ours).toHaveLength(1);
    expect(
      partitionByProvenance([{ ...listing, path: 'E:\\a.orvbak' }], ledger, 'win32').notOurs,
    ).toHaveLength(1);
    expect(archiveKey('/Backups/a')).not.toBe(archiveKey('/backups/a'));
  });
});

it('finds the newest archive of a list', () => {
  const rows = ['2026-01-02T00:00:00.000Z', '2026-01-03T00:00:00.000Z', '2025-01-03T00:00:00.000Z'];
  expect(newestArchiveAt({ archives: rows.map((createdAt) => ({ createdAt })) as never })).toBe(rows[1]);
  expect(newestArchiveAt({ archives: [] })).toBeUndefined();
  const list = { archives: rows.map((createdAt) => ({ createdAt })) as never };
  expect(newestArchiveAt(list, new Date('2026-01-02T12:00:00Z'))).toBe(rows[0]);
  expect(newestArchiveAt(list, new Date('2001-01-01'))).toBe(rows[1]);
});
