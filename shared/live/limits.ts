/* Each function returns the sentence that the teacher reads, or null if the value is allowed. */

const within = (value: number, least: number, most: number) =>
  Number.isInteger(value) && value >= least && value <= most;

export const presetFault = (seconds: number): string | null =>
  within(seconds, 1, 36_000) ? null : 'A preset runs between one second and ten hours.';

export const rotationFault = (minutes: number): string | null =>
  within(minutes, 1, 180) ? null : 'A rotation runs between one and 180 minutes.';
