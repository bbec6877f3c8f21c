import type { Sample } from './sample';

/** Gives four children of every class a support plan, each of another kind. */
export function support(sample: Sample): void {
  const { ask, at, random, classes, days, year } = sample;
  const [firstDay = ''] = days;
  for (const { children } of classes) {
    const [reader, mover, newcomer, gifted] = random.some(children, 4);
    if (!reader || !mover || !newcomer || !gifted) continue;
    const yearId = year.id;
    const accommodate = (
      studentId: string,
      category: 'seating' | 'testing' | 'assignments' | 'behavior' | 'medical',
      detail: string,
      includeForSubs = false,
    ) => ask('support:add-accommodation', { studentId, category, detail, from: firstDay, includeForSubs });

    at(firstDay, '15:40', () => {
      ask('support:add-designation', {
        studentId: reader.id,
        yearId,
        kind: 'iep',
        caseManager: 'Ms. Delacroix-Whitfield',
        reviewDate: days.at(-1),
        note: 'Goals for decoding and reading fluency.',
      });
      accommodate(reader.id, 'testing', 'Extra time: one and a half times', true);
      accommodate(reader.id, 'assignments', 'Directions are read aloud, one step at a time', true);
      ask('support:set-service', { studentId: reader.id, label: 'Reading', minutesPerWeek: 120 });

      ask('support:add-designation', { studentId: mover.id, yearId, kind: '504', provider: 'Mr. Ito' });
      accommodate(mover.id, 'seating', 'At the front, away from the door', true);
      accommodate(mover.id, 'behavior', 'May stand or walk to the water fountain once a lesson');

      ask('support:add-designation', {
        studentId: newcomer.id,
        yearId,
        kind: 'ell',
        note: 'Speaks Spanish at home.',
      });
      accommodate(newcomer.id, 'assignments', 'Word bank with pictures');
      ask('support:add-designation', { studentId: gifted.id, yearId, kind: 'gifted' });
    });

    const { intervention } = at(days[10] ?? firstDay, '15:30', () =>
      ask('support:add-intervention', {
        studentId: reader.id,
        yearId,
        name: 'Repeated reading',
        target: '90 words a minute',
        frequency: 'Three times a week',
      }),
    );
    for (const day of days.slice(13).filter((_, index) => index % 10 === 0))
      at(day, '15:30', () =>
        ask('support:add-progress-note', {
          interventionId: intervention.id,
          body: `${random.whole(62, 88)} words a minute, with ${random.whole(1, 6)} errors.`,
        }),
      );
  }
}
