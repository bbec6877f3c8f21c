import { validateIpc } from '#shared/ipc/validate';
import { type Figure, median } from './figure';

const CELLS = 5000;
const ROUNDS = 50;

const fullWrite = {
  scores: Array.from({ length: CELLS }, (_, i) => ({
    assignmentId: `assignment-${i % 40}`,
    studentId: `student-${i}`,
    ...(i % 9 === 0 ? { status: 'missing' } : { earned: (i * 25) % 10_000 }),
    late: i % 7 === 0,
  })),
};

/** Measures the check of the largest payload that a teacher can send. The yardstick only parses its JSON. */
export default function validating(): Figure[] {
  const text = JSON.stringify(fullWrite);
  return [
    {
      what: `Validate a write of ${CELLS} scores`,
      value: median(ROUNDS, () => validateIpc('grade:set-scores', fullWrite)),
      yardstick: { what: 'JSON.parse', value: median(ROUNDS, () => JSON.parse(text)) },
      mark: { atMost: 5 },
    },
  ];
}
