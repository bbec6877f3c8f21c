import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest';
import type { Channel } from '#shared/ipc/channels';
import { VALIDATORS } from '#shared/ipc/validate';
import { closeYear } from '../main/db/year';
import { teacherFacingError } from '../main/ipc/door';
import { openSample } from '.';
import { randomFrom } from './random';
import { paperParams } from './testing/papers';
import { payloadMaker } from './testing/payloads';
import { openDesktop, tryOut } from './testing/try-out';

const sample = openSample();
const { db } = sample;
const desktop = openDesktop();
beforeAll(() => {
  for (const method of ['error', 'warn'] as const) vi.spyOn(console, method).mockReturnValue();
});
afterAll(() => {
  desktop.close();
  sample.close();
});

const DATES = ['2026-10-14', '2026-10-13', '2026-10-21', '2027-03-01'];
const payloadsFrom = (seed: string) => payloadMaker(db, DATES, randomFrom(seed));

/** How many percent of a payload's fields get a value that nobody would enter. */
const ODD = [0, 10, 25];
const MOMENT = 1_000_000;

it('every channel answers malformed payloads, unknown ids and extreme dates in a moment, and with a sentence', async () => {
  const make = payloadsFrom('odd');
  const faults: unknown[] = [];
  for (const channel of VALIDATORS.keys() as Iterable<Channel>)
    for (const payload of [...ODD.map((odd) => make(channel, odd)), ...malformed(make(channel, 0))]) {
      const start = process.cpuUsage();
      const { error } = await tryOut(db, channel, payload);
      const { user, system } = process.cpuUsage(start);
      const said = error ? teacherFacingError(channel, error) : '';
      if (user + system > MOMENT) faults.push({ channel, payload, said: 'nothing for a second' });
      // No screen causes errors about malformed payloads or unknown years. They are for the log, and need not be sentences.
      if (said && !/[.?!”]$|^IPC |^unknown school year/.test(said)) faults.push({ channel, payload, said });
      if (said.includes('restore from a backup')) faults.push({ channel, payload, error });
    }
  expect(faults).toEqual([]);
});

/** Returns payloads of the wrong type: first as a whole, then in one field after the other. */
const malformed = (payload: unknown): unknown[] => [
  ...[null, [payload], 'x'],
  ...Object.keys(payload ?? {}).flatMap((field) =>
    [{}, [null], Number.NaN].map((thing) => ({ ...(payload as object), [field]: thing })),
  ),
];

describe('a closed school year', () => {
  beforeAll(() => closeYear(db, paperParams(db, '').yearId ?? ''));

  it.each<[string, string]>([
    ['year', 'update'],
    ['period', 'create update delete preview-delete'],
    ['section', 'create update void'],
    ['student', 'enroll restore'],
    ['note', 'add'],
    ['import', 'commit'],
    [
      'grade',
      'set-scores create-assignment update-assignment preview-void-assignment void-assignment copy-assignment update-config create-category update-category',
    ],
    ['attendance', 'mark-many take'],
    ['behavior', 'create'],
    ['schedule', 'create-cycle create-template set-exception add-event'],
    ['calendar', 'mark clear'],
    ['groups', 'add-constraint set-level-tag generate adjust'],
    ['picker', 'start record'],
    ['jobs', 'seed create update assign-week set-assignment'],
    ['seating', 'create-layout duplicate-layout add-item set-need create-chart apply-chart auto assign'],
    ['live', 'create-station update-station board configure-board rotate start-interruption'],
    ['family', 'set-pattern preview-pattern set-override log-contact'],
    ['support', 'add-designation add-intervention'],
    ['pullout', 'add-service add-group'],
    ['documents', 'save-comment'],
    ['insights', 'dismiss snooze restore'],
    ['losttime', 'add'],
    ['conference', 'create-round create-appointment schedule close save-prep'],
    ['forms', 'create set-status mark-all-returned'],
    ['todo', 'create sweep from-insight'],
    ['money', 'create-collection charge-students add-entry mark-deposited'],
  ])('takes no %s:%s', async (feature, actions) => {
    const make = payloadsFrom('closed');
    for (const action of actions.split(' ')) {
      const channel = `${feature}:${action}` as Channel;
      let said = '';
      // Tries several payloads, because some are refused for another reason first.
      for (let tries = 0; tries < 60 && !said.includes('school year is closed'); tries += 1) {
        const { error, wrote } = await tryOut(db, channel, make(channel, 0));
        expect(wrote, channel).toBe(false);
        said = String(error);
      }
      expect(said, channel).toContain('The 2026–27 school year is closed.');
    }
  });
});
