import type { Sample, SampleClass } from './sample';

/** Adds timers, stations and past rotations to each class, and a rotation that is under way today. */
export function live(sample: Sample): void {
  for (const room of sample.classes) {
    setUp(sample, room);
    rotateGroups(sample, room);
  }
}

function setUp({ ask, at, days, size }: Sample, { id: sectionId }: SampleClass) {
  at(days[0] ?? '', '14:50', () => {
    for (const [name, minutes] of [
      ['Clean-up', 3],
      ['Warm-up', 5],
      ['Silent reading', 15],
    ] as const)
      ask('live:save-preset', { name, seconds: minutes * 60, sectionId });
    const { stations } = ask('live:stations', { sectionId });
    if (size !== 'looking') return;
    ask('live:save-preset', { name: 'Pack up and stack the chairs', seconds: 420, sectionId });
    const [, , partners, screens] = stations;
    if (partners) ask('live:update-station', { stationId: partners.id, name: 'Partner reading on the rug' });
    for (const name of ['Word work', 'Listening corner']) ask('live:create-station', { sectionId, name });
    if (screens) ask('live:update-station', { stationId: screens.id, active: false });
  });
}

function rotateGroups({ ask, at, random, days, today, year, size }: Sample, { id: sectionId }: SampleClass) {
  const earlier = random.some(days.slice(0, -1), size === 'looking' ? 5 : 60);
  for (const date of [...earlier, today])
    at(date, '09:40', () => {
      const [set] = ask('groups:sets', { sectionId, limit: 1 }).sets;
      const { board } = ask('live:board', { yearId: year.id, sectionId, date });
      const boardId = board.id;
      ask('live:configure-board', { boardId, groupSetId: set?.id ?? null, minutes: 12 });
      ask('live:rotate', { boardId, by: date === today ? 1 : 4 });
    });
}
