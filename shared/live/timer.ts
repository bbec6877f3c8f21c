/** "4:07", or "1:05:09". Rounded up, so that a countdown starts at its full length and reads 0:00 only when it is over. */
export function formatClock(ms: number): string {
  const whole = Math.ceil(Math.max(0, ms) / 1000);
  const hours = Math.floor(whole / 3600);
  const minutes = Math.floor((whole % 3600) / 60);
  const seconds = twoDigits(whole % 60);
  return hours > 0 ? `${hours}:${twoDigits(minutes)}:${seconds}` : `${minutes}:${seconds}`;
}

const twoDigits = (figure: number) => String(figure).padStart(2, '0');
