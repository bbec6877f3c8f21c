import type { ItemKind } from '#shared/seating/kinds';
import type { Sample, SampleClass } from './sample';

/** Adds two room layouts to each class, the seating needs of some children, and all seating charts so far. */
export function seating(sample: Sample): void {
  const { ask, at, days, size } = sample;
  const [firstDay = ''] = days;
  for (const room of sample.classes) {
    const [rows, pairs] = at(firstDay, '07:10', () => [
      furnish(sample, room, 'Rows for tests', 'desk'),
      furnish(sample, room, 'Pairs facing the board', 'pair'),
    ]);
    at(firstDay, '07:40', () => noteNeeds(sample, room));
    at(firstDay, '07:50', () => drawUp(sample, room, rows, firstDay));
    const changes = size === 'looking' ? [days[18] ?? ''] : days.filter((_, day) => day % 35 === 34);
    for (const date of changes) at(date, '07:30', () => drawUp(sample, room, pairs, date));
    ask('seating:set-layout-active', { layoutId: rows, active: false });
  }
}

/** The grid columns in which the desks of a row begin. */
const COLUMNS = { desk: [1, 3, 5, 7, 9, 11, 13], pair: [1, 4, 7, 10, 13] };

function furnish(
  { ask }: Sample,
  { id: sectionId, children }: SampleClass,
  name: string,
  kind: 'desk' | 'pair',
): string {
  const { layout } = ask('seating:create-layout', { sectionId, name });
  const put = (item: ItemKind, col: number, row: number, more = {}) =>
    ask('seating:add-item', { layoutId: layout.id, kind: item, col, row, ...more });
  put('whiteboard', 5, 0, { width: 6 });
  put('teacher-desk', 0, 1);
  put('door', 15, 1);
  put('rug', 11, 10, { width: 4, height: 2 });
  put('other', 1, 11, { width: 5, label: 'book shelves' });
  const perRow = COLUMNS[kind].length * (kind === 'pair' ? 2 : 1);
  for (let line = 0; line * perRow < children.length; line += 1)
    for (const col of COLUMNS[kind]) put(kind, col, 3 + line + (kind === 'pair' ? line : 0));
  return layout.id;
}

function noteNeeds({ ask, random }: Sample, { id: sectionId, children }: SampleClass): void {
  const [reader, mover, nurse] = random.some(children, 3);
  if (!reader || !mover || !nurse) return;
  const need = { sectionId };
  ask('seating:set-need', {
    ...{ ...need, studentId: reader.id, kind: 'needs-front' },
    note: 'New glasses are on the way.',
  });
  ask('seating:set-need', { ...need, studentId: mover.id, kind: 'needs-aisle' });
  ask('seating:set-need', {
    ...{ ...need, studentId: nurse.id, kind: 'needs-door' },
    note: 'Goes to the nurse before lunch.',
  });
}

/** Makes a seating chart. One child has no seat. The teacher accepts all broken seating rules but the first. */
function drawUp(
  { ask, random, year }: Sample,
  { id: sectionId, children }: SampleClass,
  layoutId: string,
  date: string,
): void {
  const { chart } = ask('seating:create-chart', { yearId: year.id, sectionId, layoutId, date });
  const chartId = chart.id;
  const seats = ask('seating:layout', { layoutId }).layout?.seats ?? [];
  const places = children.map((child) => ({ child, place: random.next() }));
  const inTurn = places.sort((a, b) => a.place - b.place).map(({ child }) => child.id);

  // Seats two children side by side who must be kept apart. Otherwise the chart might show no broken rule.
  const apart = ask('groups:constraints', { sectionId }).constraints.find(
    ({ kind }) => kind === 'keep-apart',
  );
  const talkers = apart ? [apart.studentA, apart.studentB] : [];
  const seated = [...talkers, ...inTurn.filter((id) => !talkers.includes(id)).slice(1)];
  for (const [index, studentId] of seated.entries())
    ask('seating:assign', { chartId, seatId: seats[index]?.id ?? '', studentId });
  for (const studentId of random.some(seated, 3)) ask('seating:pin', { chartId, studentId, pinned: true });

  const { violations } = ask('seating:chart', { chartId });
  for (const { rule } of violations.slice(1))
    ask('seating:override', {
      chartId,
      kind: rule.kind,
      ...(rule.rule === 'pair' ? { studentA: rule.a, studentB: rule.b } : { studentA: rule.studentId }),
    });
  ask('seating:apply-chart', { chartId, date });
}
