// `npm run bench` runs bench/*.bench.ts and prints one table. Next to each figure is a yardstick from the same run.
// `npm run bench -- roster` runs only the files whose name contains "roster".
// `npm run bench -- --real-time` runs the benchmark of an hour of use (hour.bench.ts) in real time, not as fast as possible.
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';
import { buildProgram } from './build.mjs';

const root = fileURLToPath(new URL('..', import.meta.url));
const wanted = process.argv.slice(2).find((word) => !word.startsWith('--')) ?? '';
const files = readdirSync(join(root, 'bench')).filter(
  (file) => file.endsWith('.bench.ts') && file.includes(wanted),
);

await buildProgram();
await build({
  absWorkingDir: root,
  entryPoints: files.map((file) => `bench/${file}`),
  outdir: 'dist/bench',
  bundle: true,
  platform: 'node',
  format: 'esm',
  target: 'node20',
  packages: 'external',
  logLevel: 'warning',
});

const rows = [['', 'measured', 'yardstick', 'mark', '']];
for (const file of files) {
  console.log(`Measuring ${file}…`);
  const { default: bench } = await import(join(root, 'dist/bench', file.replace(/ts$/, 'js')));
  rows.push(...(await bench()).map(toRow));
}
const widths = rows[0].map((_, column) => Math.max(...rows.map((row) => row[column].length)));
for (const row of rows)
  console.log(
    row
      .map((cell, column) => cell.padEnd(widths[column]))
      .join('   ')
      .trimEnd(),
  );
process.exit(0);

function toRow({ what, value, unit = 'ms', yardstick, mark }) {
  const amount = (figure) => `${figure < 100 ? Number(figure.toPrecision(2)) : Math.round(figure)} ${unit}`;
  const limit = mark && (mark.atMost ?? mark.times * yardstick.value);
  return [
    what,
    amount(value),
    yardstick
      ? `${(value / yardstick.value).toFixed(2)} × ${amount(yardstick.value)} (${yardstick.what})`
      : '',
    mark ? (mark.times ? `${mark.times} ×` : amount(limit)) : '',
    mark ? (value <= limit ? 'met' : 'MISSED') : '',
  ];
}
