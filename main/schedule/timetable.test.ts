import { expect, it } from 'vitest';
import type { Db } from '../db/sql';
import type { Classroom } from '../db/testing';
import { classroom, testDatabase } from '../db/testing';
import { updateYear } from '../db/year';
import { createCycle, readCycle, renameCycleDay, reorderCycleDays, setCycleDayTemplate } from './cycle';
import { addEvent, listEvents, voidEvent } from './events';
import { addBlock, addSpecial, listBlocks, removeBlock, removeSpecial, updateBlock } from './items';
import { clearException, setException } from './one-off-days';
import { resolveDay } from './resolve';
import {
  createTemplate,
  listTemplates,
  previewRetireTemplate,
  renameTemplate,
  setTemplateActive,
} from './templates';

const ROTATION = { kind: 'rotating', anchorDate: '2026-09-01' } as const;
const HOUR = { startTime: '09:00', endTime: '10:00' };

function schoolYear(): Classroom & { db: Db } {
  const db = testDatabase();
  return { db, ...classroom(db) };
}

it('a rotation keeps its days through new names and a new order', () => {
  const { db, yearId } = schoolYear();
  const cycle = createCycle(db, yearId, { ...ROTATION, labels: ['A', 'B', 'C'] });
  const [a = '', b = '', c = ''] = cycle.days.map(({ id }) => id);
  renameCycleDay(db, a, ' Red ');
  reorderCycleDays(db, cycle.id, [c, a, b]);
  expect(readCycle(db, yearId)?.days).toMatchObject([
    { id: c, label: 'C', ordinal: 0 },
    { id: a, label: 'Red', ordinal: 1 },
    { id: b, label: 'B', ordinal: 2 },
  ]);
  // Days already taught show the new name, too.
  expect(resolveDay(db, yearId, '2026-09-02').cycleDayLabel).toBe('Red');
  for (const order of [
    [a, b],
    [a, a, b],
  ])
    expect(() => reorderCycleDays(db, cycle.id, order)).toThrow('must list every cycle day exactly once');
  expect(() => reorderCycleDays(db, cycle.id, [a, b, yearId])).toThrow(
    'That cycle day is not in this cycle.',
  );
  expect(() => renameCycleDay(db, a, ' ')).toThrow('A cycle day needs a label.');
  expect(() => createCycle(db, yearId, ROTATION)).toThrow('This year already has a cycle.');
});

it('a week is Monday to Friday, and stays so', () => {
  const { db, yearId } = schoolYear();
  const { id, days } = createCycle(db, yearId, { kind: 'weekly', labels: ['A', 'B'] });
  expect(days.map(({ label, ordinal }) => `${ordinal} ${label}`).join()).toBe(
    '1 Monday,2 Tuesday,3 Wednesday,4 Thursday,5 Friday',
  );
  expect(() => reorderCycleDays(db, id, days.map((day) => day.id).reverse())).toThrow(
    'A weekly cycle always runs from Monday to Friday.',
  );
});

it('a rotation begins where the year can reach it', () => {
  const { db, yearId } = schoolYear();
  for (const anchorDate of ['0026-09-01', '2025-08-30', '2027-07-01'])
    expect(() => createCycle(db, yearId, { ...ROTATION, anchorDate })).toThrow(
      `its rotation cannot begin on ${anchorDate}`,
    );
  expect(() => createCycle(db, yearId, { ...ROTATION, labels: ['A'] })).toThrow('needs at least two days');
  const sunday = createCycle(db, yearId, { ...ROTATION, anchorDate: '2026-08-30' });
  expect(sunday.days.map(({ label }) => label)).toEqual(['A', 'B']);
  expect(resolveDay(db, yearId, '2026-09-01').cycleDayLabel).toBe('A');
  // After this correction, the rotation would begin after the end of the year. So it begins on the first day of the year
  // instead.
  updateYear(db, { yearId, startDate: '2025-09-01', endDate: '2026-06-30' });
  expect(resolveDay(db, yearId, '2025-09-02').cycleDayLabel).toBe('B');
});

it('a retired template goes on where it runs, and only there', () => {
  const { db, yearId } = schoolYear();
  const usual = createTemplate(db, yearId, { name: 'Usual', isDefault: true });
  const early = createTemplate(db, yearId, { name: ' Early ' });
  const [a = '', b = ''] = createCycle(db, yearId, ROTATION).days.map(({ id }) => id);
  setCycleDayTemplate(db, a, usual.id);
  setCycleDayTemplate(db, a, early.id);
  setException(db, yearId, { date: '2026-09-02', templateId: usual.id, note: 'Assembly' });
  setException(db, yearId, { date: '2026-09-02', templateId: early.id });
  expect(previewRetireTemplate(db, early.id)).toMatchObject({
    ...{ name: 'Early', stillRuns: ['A'], exceptionDates: ['2026-09-02'], wasDefault: false },
    changes: [expect.stringContaining('stops being offered')],
  });

  setTemplateActive(db, early.id, false);
  expect(listTemplates(db, yearId)).toEqual(
    [usual, early].map((each) => ({ ...each, active: Number(each === usual) })),
  );
  expect(readCycle(db, yearId)?.days).toMatchObject([
    { id: a, templateName: 'Early', templateRetired: true },
    { id: b, templateName: null, templateRetired: false },
  ]);
  const templates = () =>
    ['01', '02', '04'].map((day) => resolveDay(db, yearId, `2026-09-${day}`).templateName);
  expect(templates()).toEqual(['Early', 'Early', 'Usual']);
  clearException(db, yearId, '2026-09-02');
  expect(templates()).toEqual(['Early', 'Usual', 'Usual']);
  setTemplateActive(db, early.id, true);
  const late = createTemplate(db, yearId, { name: 'Late' });
  expect(previewRetireTemplate(db, late.id).keeps).toContain('Nothing is assigned to it');

  renameTemplate(db, early.id, 'Early');
  for (const take of [
    () => renameTemplate(db, usual.id, 'Early '),
    () => createTemplate(db, yearId, { name: 'Early' }),
  ])
    expect(take).toThrow('This year already has a day template named “Early”.');
  expect(() => renameTemplate(db, usual.id, ' ')).toThrow('A day template needs a name.');
  expect(() => renameTemplate(db, a, 'Later')).toThrow('That day template no longer exists.');
});

it('retiring the default empties no day, and the next one takes over only what is outside the cycle', () => {
  const { db, yearId } = schoolYear();
  const usual = createTemplate(db, yearId, { name: 'Usual', isDefault: true });
  const days = () => ['01', '02', '03'].map((day) => resolveDay(db, yearId, `2026-09-${day}`));
  const templates = () => days().map(({ templateName }) => templateName);
  setTemplateActive(db, usual.id, false);
  expect(days()).toMatchObject(Array(3).fill({ standing: 'school-day', templateName: 'Usual' }));
  setTemplateActive(db, usual.id, true);

  createCycle(db, yearId, { ...ROTATION, anchorDate: '2026-09-02' });
  expect(previewRetireTemplate(db, usual.id)).toMatchObject({
    ...{ stillRuns: ['A', 'B'], wasDefault: true, keeps: expect.stringContaining('goes on running it') },
    changes: [expect.stringContaining('stops being offered'), expect.stringContaining('this year’s default')],
  });
  setTemplateActive(db, usual.id, false);
  expect(templates()).toEqual(['Usual', 'Usual', 'Usual']);
  createTemplate(db, yearId, { name: 'Winter', isDefault: true });
  expect(templates()).toEqual(['Winter', 'Usual', 'Usual']);
});

it('blocks and specials are corrected in place and taken off', () => {
  const { db, yearId, sectionId } = schoolYear();
  const { id: templateId } = createTemplate(db, yearId, { name: 'Usual' });
  const [day = ''] = createCycle(db, yearId, ROTATION).days.map(({ id }) => id);
  const math = addBlock(db, templateId, { ...HOUR, label: ' Math ', sectionId, location: 'Room 4' });
  addBlock(db, templateId, { ...HOUR, label: 'Art' });
  const labels = () => listBlocks(db, templateId).map(({ label }) => label);
  expect(labels()).toEqual(['Math', 'Art']);
  updateBlock(db, math, { startTime: '10:00', endTime: '11:00', label: 'Maths' });
  expect(labels()).toEqual(['Art', 'Maths']);
  expect(listBlocks(db, templateId)[1]).toMatchObject({ start: '10:00', sectionId: null, location: null });
  expect(() => updateBlock(db, math, { startTime: '11:00', endTime: '11:00', label: 'Maths' })).toThrow(
    'A block must end after it starts.',
  );
  removeBlock(db, math);
  expect(() => removeBlock(db, math)).toThrow('That block is not on this template any more.');

  const music = addSpecial(db, day, { ...HOUR, name: 'Music' });
  expect(readCycle(db, yearId)?.days[0]?.specials).toMatchObject([{ label: 'Music', source: 'special' }]);
  removeSpecial(db, music);
  expect(() => removeSpecial(db, music)).toThrow('That special is not on this day any more.');
});

it('an event comes off with a reason, and keeps its first one', () => {
  const { db, yearId } = schoolYear();
  const saturday = { date: '2026-09-05', kind: 'field-trip' } as const;
  const add = (title: string, startTime?: string) =>
    addEvent(db, yearId, { ...saturday, title, ...(startTime && { startTime, endTime: startTime }) });
  const [zoo] = [add('Zoo', '08:00'), add('Yard sale'), add('Bus', '08:00')];
  const titles = () => resolveDay(db, yearId, saturday.date).events.map(({ title }) => title);
  expect(titles()).toEqual(['Yard sale', 'Bus', 'Zoo']);
  expect(() => voidEvent(db, zoo, ' ')).toThrow('Removing an event needs a reason.');
  voidEvent(db, zoo, 'Rain');
  voidEvent(db, zoo, 'Snow');
  expect(titles()).toEqual(['Yard sale', 'Bus']);
  expect(listEvents(db, yearId, '2026-09-06', '2026-09-30')).toEqual([]);
  expect(db.prepare('SELECT void_reason FROM schedule_event WHERE id = ?').pluck().get(zoo)).toBe('Rain');
});
