import { validateIpc } from '../shared/ipc/validate';
import { median } from './median';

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

/** The largest write a teacher can make, beside what it costs merely to read its text. */
export default {
  name: `Validating a write of ${CELLS} scores`,
  run() {
    const text = JSON.stringify(fullWrite);
    return [
      { step: 'validate', ms: median(ROUNDS, () => validateIpc('grade:set-scores', fullWrite)) },
      { step: 'yardstick: JSON.parse', ms: median(ROUNDS, () => JSON.parse(text)) },
    ];
  },
};
