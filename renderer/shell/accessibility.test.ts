import { afterAll, expect, test } from 'vitest';
import { accessibilityFaults } from '../testing/accessibility';
import { type Answers, closeBrowser, type OpenPage, openPage } from '../testing/page';

const card = {
  printed: false,
  printedAt: null,
  saved: false,
  savedAt: null,
  exists: false,
  acknowledged: false,
};
const archive = {
  filename: 'a.orvbak',
  createdAt: '2026-10-13T08:00:00.000Z',
  bytes: 9,
  opensWith: 'earlier',
  keptUntil: null,
};
const status = (now: string, more = {}) => ({
  status: now,
  appVersion: '1.0.7',
  dataDir: '/data',
  schemaVersion: 30,
  concealed: false,
  firstRun: null,
  ...more,
});
const answers = (appStatus: object): Answers => ({
  'app:status': () => appStatus,
  'settings:read': () => ({
    settings: {},
    dataDir: '/data',
    conceal: null,
    recoveryCard: card,
    keyReadable: true,
  }),
  'year:list': () => ({ years: [], active: { id: 'y' }, removed: [] }),
  'section:list': () => ({ sections: [], removed: [] }),
  'forms:overdue-count': () => ({ count: 2 }),
  'backup:list': () => ({
    folder: '/usb',
    archives: [archive],
    fallback: { folder: '/data', archives: [archive] },
  }),
  'settings:choose-backup-file': () => ({ canceled: false, path: '/usb/a.orvbak' }),
  'restore:inspect': () => ({
    createdAt: archive.createdAt,
    appVersion: '1',
    students: 1,
    schoolYears: 1,
    fileCount: 0,
    totalBytes: 9,
  }),
});
const press =
  (...names: string[]) =>
  async ({ page }: OpenPage) => {
    for (const name of names) await page.getByRole('button', { name, exact: true }).first().click();
  };
const firstRun = (step: string) => status('first-run', { firstRun: { ...card, step, issuedAt: null } });

const SCREENS: [name: string, status: object, go: (opened: OpenPage) => Promise<unknown>][] = [
  ['first run', firstRun('details'), async () => {}],
  ['the recovery card', firstRun('recovery-card'), ({ page }) => page.getByText('I would rather').click()],
  [
    'restoring',
    firstRun('details'),
    press('Restore from a backup…', 'Choose a backup file…', 'Check this backup'),
  ],
  ['blocked', status('blocked', { blockedTitle: 'No', blockedReason: 'Because.' }), async () => {}],
  ['setting up', status('ready'), async () => {}],
  [
    'settings',
    status('ready'),
    async (opened) => {
      await press('Settings')(opened);
      await opened.page.getByText('key store has no password').waitFor();
    },
  ],
  ['backups', status('ready'), press('Backups')],
  ['a question', status('ready'), press('Backups', 'Change folder…')],
  ['a stopped screen', status('ready'), press('Insights')],
  ['the cover', status('ready', { concealed: true }), async () => {}],
];
afterAll(closeBrowser);

test.each(SCREENS)('%s: nothing stands in anyone’s way, in either palette', async (_, appStatus, go) => {
  const opened = await openPage('testing/stand-ins', answers(appStatus));
  const { page } = opened;
  await page.getByRole('heading').first().waitFor();
  await go(opened);
  await opened.settled();
  expect(await accessibilityFaults(page)).toEqual([]);
  await page.context().close();
});

test('nor among the widgets', async () => {
  const { page, settled } = await openPage('widgets');
  await settled();
  expect(await accessibilityFaults(page)).toEqual([]);
});
