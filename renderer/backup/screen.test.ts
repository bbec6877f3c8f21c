import { afterAll, expect, test } from 'vitest';
import { closeBrowser, openScreen } from '../testing/page';

afterAll(closeBrowser);

const archive = {
  filename: 'Orvane-1.orvbak',
  createdAt: '2026-10-13T08:00:00.000Z',
  bytes: 1536,
  schemaVersion: 30,
  opensWith: 'current',
  keptUntil: null,
  underRetention: true,
};

test('from no folder to a backup, and on to another folder', async () => {
  const list = { folder: null as string | null, archives: [] as object[], fallback: null };
  let choose: object = { canceled: true };
  const { page, calls, push } = await openScreen('backup/screen', 'Backups', {
    'backup:list': () => list,
    'backup:now': () => {
      list.archives = [archive];
      return { published: archive.filename, pruned: [], removedFilesNotCarried: 0, notOurs: 0 };
    },
    'settings:choose-folder': () => choose,
    'settings:write': ({ value }: { value: string }) => {
      list.folder = value;
      list.archives = [];
      return { ok: true };
    },
  });
  const press = (name: string) => page.getByRole('button', { name }).click();
  await press('Back up now');
  expect(await page.evaluate(() => document.activeElement?.id)).toBe('backup-folder');
  await press('Choose folder…');
  expect(calls.at(-1)?.channel).toBe('settings:choose-folder');
  choose = { canceled: false, path: '/usb' };
  await press('Choose folder…');
  await page.getByText('/usb').waitFor();
  await press('Back up now');
  await page.getByText('Backed up as Orvane-1.orvbak').waitFor();
  await page.getByText('2 KB').waitFor();

  choose = { canceled: false, path: '/disk' };
  await press('Change folder…');
  await press('Choose a new folder…');
  await page.getByText('Backup folder changed to /disk. The backup in /usb is still there').waitFor();
  expect(await page.getByRole('dialog').count()).toBe(0);

  list.archives = [archive];
  await push('backup:state-changed', {});
  await page.getByText('Orvane-1.orvbak').waitFor();
});

test('the backup of another computer asks for the passphrase from there, which counts from then on', async () => {
  const list = { folder: '/usb' as string | null, archives: [archive], fallback: null };
  let file = '/usb/theirs.orvbak';
  const { page, calls } = await openScreen('backup/screen', 'Backups', {
    'backup:list': () => list,
    'backup:now': () => ({ published: 'b', pruned: [], removedFilesNotCarried: 0, notOurs: 0 }),
    'settings:choose-backup-file': () => ({ canceled: false, path: file }),
    'restore:inspect': ({ passphrase }: { passphrase?: string }) =>
      passphrase
        ? { createdAt: archive.createdAt, appVersion: '1.0.7', fileCount: 0, totalBytes: 1, students: 2 }
        : { needsItsPassphrase: true },
    'restore:apply': () => {
      list.folder = null;
      const verifiedRows = { students: 2, years: 1, schemaVersion: 30 };
      return { restoredFiles: 0, damagedBlobs: [], verifiedRows, keyPersisted: true, status: 'ready' };
    },
  });
  const press = (name: string) => page.getByRole('button', { name }).click();
  const field = page.getByLabel('Recovery passphrase');
  await press('Back up now');
  await page.getByText('Backed up as b').waitFor();
  await press('Restore from a backup…');
  await press('Choose a backup file…');
  expect(await field.count()).toBe(0);
  await press('Check this backup');
  await page.getByText('This computer has no key to this backup.').waitFor();
  await expect.poll(() => field.evaluate((box) => box === document.activeElement)).toBe(true);
  await page.keyboard.type('copper window');

  // What was typed for one file is not tried on the next.
  file = '/usb/other.orvbak';
  await press('Choose a backup file…');
  await field.waitFor({ state: 'detached' });
  await press('Check this backup');
  await field.fill('garden blanket');
  await page.keyboard.press('Enter');
  await press('Restore this backup');
  await page.getByText('The card made on this computer opens no backup made from now on.').waitFor();
  expect(calls.find((call) => call.channel === 'restore:apply')?.payload).toEqual({
    archivePath: file,
    passphrase: 'garden blanket',
    confirmed: true,
  });
  await press('← Back to your backups');
  await page.getByText('No backup folder chosen yet.').waitFor();
  expect(await page.getByText('Backed up as').count()).toBe(0);
});

test('a backup is checked, shown and only then restored', async () => {
  let wrong = true;
  let couldLeave = true;
  const { page, calls } = await openScreen('backup/screen', 'Backups', {
    'backup:list': () => ({ folder: '/usb', archives: [archive], fallback: null }),
    'settings:choose-backup-file': () => ({ canceled: false, path: '/usb/a.orvbak' }),
    'restore:inspect': () => {
      if (wrong) throw new Error('That file was altered.');
      const preview = { createdAt: archive.createdAt, appVersion: '1.0.7', schemaVersion: 30, fileCount: 0 };
      return { ...preview, totalBytes: 1535, students: 2, schoolYears: 1, willKeepACopy: true };
    },
    'restore:apply': async () => {
      couldLeave = await page.getByRole('button', { name: '← Back to your backups' }).isEnabled();
      return {
        restoredFiles: 0,
        damagedBlobs: [],
        safetyCopyPath: '/data/safety',
        verifiedRows: { students: 2, years: 1, schemaVersion: 30 },
        keyPersisted: true,
        status: 'ready',
        inheritedBackupFolder: '/usb',
      };
    },
  });
  const press = (name: string) => page.getByRole('button', { name }).click();
  await press('Restore from a backup…');
  await press('Check this backup');
  expect(calls.filter((call) => call.channel === 'restore:inspect')).toEqual([]);
  await press('Choose a backup file…');
  await page.getByText('/usb/a.orvbak').waitFor();
  await press('Check this backup');
  await page.getByText('That file was altered.').waitFor();
  wrong = false;
  await press('Check this backup');
  await page.getByText('2 students, 1 school year and 0 attached files · 1 KB').waitFor();
  await press('Choose a backup file…');
  await page.getByText('Restoring replaces').waitFor({ state: 'detached' });
  await press('Check this backup');
  await press('Restore this backup');
  await page.getByText('2 students and 1 school year are back, from 0 files.').waitFor();
  await page.getByText('moved to /data/safety rather than deleted').waitFor();
  expect(couldLeave).toBe(false);
  expect(calls.find((call) => call.channel === 'restore:apply')?.payload).toEqual({
    archivePath: '/usb/a.orvbak',
    confirmed: true,
  });
});
