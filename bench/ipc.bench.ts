import { performance } from 'node:perf_hooks';
import { validateIpc } from '../shared/ipc/validate';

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

/** The middle of many rounds, in milliseconds. */
function median(work: () => void): number {
  const times = Array.from({ length: ROUNDS }, () => {
    const start = performance.now();
    work();
    return performance.now() - start;
  }).sort((a, b) => a - b);
  return Number((times[ROUNDS / 2] ?? 0).toFixed(2));
}

/** The largest write a teacher can make, beside what it costs merely to read its text. */
export default {
  name: `Validating a write of ${CELLS} scores`,
  run() {
    const text = JSON.stringify(fullWrite);
    return [
      { step: 'validate', ms: median(() => validateIpc('grade:set-scores', fullWrite)) },
      { step: 'yardstick: JSON.parse', ms: median(() => JSON.parse(text)) },
    ];
  },
};
