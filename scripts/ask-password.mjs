import { once } from 'node:events';
import { createInterface } from 'node:readline';

const SILENCE_MS = 2000;

/**
 * Returns what is typed at the terminal, without showing it. Without a terminal, returns the first line of standard input,
 * or an empty text if none arrives.
 */
export async function askPassword(question) {
  if (!process.stdin.isTTY) return firstLine();
  process.stdout.write(question);
  process.stdin.setRawMode(true).resume();
  try {
    let typed = '';
    for (;;) {
      for (const key of String((await once(process.stdin, 'data'))[0])) {
        if (key === '\u0003') process.exit(130);
        if (key === '\r' || key === '\n') return typed;
        typed = key === '\u007f' ? typed.slice(0, -1) : typed + key;
      }
    }
  } finally {
    process.stdin.setRawMode(false).pause();
    process.stdout.write('\n');
  }
}

async function firstLine() {
  const lines = createInterface({ input: process.stdin });
  const silence = setTimeout(() => lines.close(), SILENCE_MS);
  let line = '';
  lines.once('line', (text) => {
    line = text;
    lines.close();
  });
  await once(lines, 'close');
  clearTimeout(silence);
  process.stdin.destroy();
  return line;
}
