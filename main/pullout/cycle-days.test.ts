import { expect, it } from 'vitest';
import { createCycle, readCycle } from '../schedule/cycle';
import { deleteCycleDay, previewRemoveCycleDay } from './cycle-days';
import { addMember, endMembership } from './members';
import { schedulesFor } from './schedules';
import { voidService } from './services';
import { testPullouts } from './testing';

const asOf = '2026-11-02';

/** Two services and a group: Speech on cycle day B, OT on B and C, and the group Owls on B. */
function rotation() {
  const room = testPullouts();
  const { db, yearId, service, group, studentIds } = room;
  const cycle = createCycle(db, yearId, {
    kind: 'rotating',
    anchorDate: '2026-09-01',
    labels: ['A', 'B', 'C', 'D'],
  });
  const [a = '', b = '', c = '', d = ''] = cycle.days.map(({ id }) => id);
  service(studentIds[0], { label: 'Speech', cycleDayIds: [b] });
  service(studentIds[1], { label: 'OT', cycleDayIds: [b, c] });
  const owls = group('Owls', [], { cycleDayIds: [b] });
  const runs = () =>
    schedulesFor(db, yearId).map(({ name, cycleDayIds, effectiveUntil }) => [
      name,
      cycleDayIds,
      effectiveUntil,
    ]);
  const order = () =>
    readCycle(db, yearId)
      ?.days.map(({ label, ordinal }) => `${ordinal}${label}`)
      .join(' ');
  return { ...room, a, b, c, d, owls, runs, order };
}

it('names who would lose a slot on that date, also those still to come', () => {
  const { db, studentIds, a, b, owls } = rotation();
  const [, , chloe, dev] = studentIds;
  endMembership(db, addMember(db, { groupId: owls, studentId: chloe, from: '2026-09-07' }), '2026-10-30');
  expect(() => deleteCycleDay(db, b, { asOf })).toThrow(
    'That cycle day still runs 3 services: Speech, OT, Owls. Ana, Benny would lose a slot. Move or end them first.',
  );
  addMember(db, { groupId: owls, studentId: dev, from: '2027-01-04' });
  expect(previewRemoveCycleDay(db, b, asOf)).toMatchObject({
    ...{ label: 'B', refusal: null, otherDays: [{ label: 'A' }, { label: 'C' }, { label: 'D' }] },
    uses: [
      { name: 'Speech', students: ['Ana'] },
      { name: 'OT', students: ['Benny'] },
      { name: 'Owls', students: ['Dev'] },
    ],
  });
  expect(previewRemoveCycleDay(db, a, asOf)).toMatchObject({ uses: [], changes: { length: 3 } });
});

it('moves what runs on the day to another, once', () => {
  const { db, b, c, runs, order } = rotation();
  expect(() => deleteCycleDay(db, b, { asOf, remapTo: b })).toThrow('cannot be remapped to itself');
  expect(() => deleteCycleDay(db, b, { asOf, remapTo: 'E' })).toThrow(
    'That is not another day of this cycle.',
  );
  deleteCycleDay(db, b, { asOf, remapTo: c });
  expect(runs()).toEqual(['Speech', 'OT', 'Owls'].map((name) => [name, [c], null]));
  expect(order()).toBe('0A 1C 2D');
  expect(() => deleteCycleDay(db, b, { asOf })).toThrow('That cycle day is not on file.');
});

it('ends what runs on the day, but nothing that was over, and nothing yet to begin', () => {
  const { db, studentIds, service, b, c, runs, order } = rotation();
  service(studentIds[2], { label: 'Chess', cycleDayIds: [b], effectiveUntil: '2026-10-01' });
  const later = service(studentIds[3], { label: 'Reading', cycleDayIds: [b], effectiveFrom: '2026-12-01' });
  const before = runs();
  expect(() => deleteCycleDay(db, b, { asOf, endOn: '2026-11-13' })).toThrow(
    'Reading only begins after 2026-11-13.',
  );
  expect(runs()).toEqual(before);
  voidService(db, later, 'Typed twice');
  deleteCycleDay(db, b, { asOf, endOn: '2026-11-13' });
  expect(runs()).toEqual([
    ['Speech', [], '2026-11-14'],
    ['OT', [c], '2026-11-14'],
    ['Chess', [], '2026-10-01'],
    ['Owls', [], '2026-11-14'],
  ]);
  expect(order()).toBe('0A 1C 2D');
});

it.each([
  [{ kind: 'rotating', anchorDate: '2026-09-01' }, 'A rotating cycle needs at least two days.'],
  [{ kind: 'weekly' }, 'A weekly cycle always has five days.'],
] as const)('keeps a cycle whole: %j', (cycle, sentence) => {
  const { db, yearId } = testPullouts();
  const [day, other] = createCycle(db, yearId, cycle).days.map(({ id }) => id);
  expect(previewRemoveCycleDay(db, day ?? '', asOf).refusal).toContain(sentence);
  expect(() => deleteCycleDay(db, day ?? '', { asOf, remapTo: other })).toThrow(sentence);
});
