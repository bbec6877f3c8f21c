import { renderToStaticMarkup } from 'react-dom/server';
import { expect, it } from 'vitest';
import { RecoveryCard } from './recovery-card';

const NAMES = { teacherName: 'Kim Lee', schoolName: 'Lincoln' };
const SET = '2026-08-20T08:00:00';
const LATER = '2026-11-02T08:00:00';

const text = (params: Record<string, unknown>) =>
  renderToStaticMarkup(<RecoveryCard payload={{}} params={params} />)
    .replace(/<\/?span>/g, '')
    .replace(/<[^>]+>/g, '\n');

it.each([
  [
    { ...NAMES, printedAt: LATER, issuedAt: SET, deliveryKind: 'save' },
    'Kim Lee · Lincoln · Saved November 2, 2026 · passphrase set August 20, 2026',
  ],
  [
    { schoolName: 'Lincoln', printedAt: SET, issuedAt: SET, deliveryKind: 'print' },
    'Lincoln · Printed August 20, 2026',
  ],
  [{ printedAt: LATER, issuedAt: 'long ago' }, 'Made November 2, 2026'],
])('says who it belongs to and how it was made: %j', (params, line) => {
  expect(text(params).split('\n')).toContain(line);
});

it('warns on a file only, since a file is no card yet', () => {
  const warnings = ['This file is not a recovery card yet', 'print this page before you write on it'];
  for (const warning of warnings) {
    expect(text({ deliveryKind: 'save' })).toContain(warning);
    expect(text({ deliveryKind: 'print' })).not.toContain(warning);
  }
});

it('names the data folder when there is one', () => {
  expect(text({ dataDir: '/home/kim/data' })).toContain('\n/home/kim/data\n');
  expect(text({ dataDir: '' })).not.toContain('Where your data lives');
});
