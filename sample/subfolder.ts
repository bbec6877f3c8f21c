import type { ProcedureKind } from '#shared/subfolder/kinds';
import type { Sample } from './sample';

const PROCEDURES: [ProcedureKind, string, string][] = [
  [
    'arrival',
    'Arrival',
    'They come in from 7:55, hang up their coats and start the morning work on the board. Lunch choices go on the magnets by the door.',
  ],
  ['bathroom', 'Bathroom', 'One at a time, with the wooden pass. Nobody goes during the first ten minutes.'],
  [
    'tech',
    'Tablets',
    'Number 1 to 28 in the gray cart; everybody knows their own. The code of the cart is with Ms. Ortiz next door.',
  ],
  [
    'drills',
    'Fire drill',
    'Out by the garden door, along the fence to the flagpole. Take the emergency kit.',
  ],
  [
    'helpers',
    'Who can help you',
    'Ms. Ortiz in room 14 knows this class. Two children know where everything is.',
  ],
  ['dismissal', 'Dismissal', 'Pack at 2:50. Bus riders line up first, then those who are picked up.'],
];

const PLAN = `Morning work is on the board. They finish it alone and quietly.

Math: page 46, numbers 1 to 8. Whoever is done reads.
Reading: chapter 6 aloud, then three sentences about what the fox wants. The book lies on my desk.
Science: the film about seeds, and the sheet that goes with it. Copies are in the red tray.

If there is time left: silent ball. They will tell you the rules, and the rules they tell you are wrong.`;

/** Adds what a substitute needs to know: procedures, phone numbers, and the plans for today and the next school day. */
export function subFolder({ ask, at, classes, days, daysAhead, today, year }: Sample): void {
  const yearId = year.id;
  at(days[3] ?? today, '16:10', () => {
    ask('settings:write', { key: 'roomNumber', value: '12' });
    ask('settings:write', { key: 'rallyPoint', value: 'Flagpole, by the fence' });
    ask('settings:write', {
      key: 'subKeyPhones',
      value: [
        { label: 'Office', number: '(555) 010-2000' },
        { label: 'Nurse', number: '(555) 010-2014' },
        { label: 'Ms. Ortiz, room 14', number: 'extension 14' },
      ],
    });
    ask('settings:write', {
      key: 'subCoverNotes',
      value: 'Keys: top drawer, left.\nRed tray: today’s copies.\nSeating chart: also taped to the desk.',
    });
    for (const { id: sectionId } of classes) {
      for (const [kind, title, body] of PROCEDURES)
        ask('sub:save-procedure', { sectionId, yearId, kind, title, body });
      ask('sub:set-packet-preference', { sectionId, page: 'sub-packet-jobs', included: false });
    }
  });
  for (const targetDate of [today, daysAhead[0]])
    for (const { id: sectionId } of classes)
      if (targetDate) ask('sub:save-plan', { sectionId, yearId, targetDate, body: PLAN });
}
