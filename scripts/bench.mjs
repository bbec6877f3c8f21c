// `npm run bench`: runs bench/*.bench.ts and prints each figure beside its yardstick from the same run.
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';
import { buildProgram } from './build.mjs';

const root = fileURLToPath(new URL('..', import.meta.url));
const wanted = process.argv[2] ?? '';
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

for (const file of files) {
  const { default: bench } = await import(join(root, 'dist/bench', file.replace(/ts$/, 'js')));
  console.log(`\n${bench.name}`);
  console.table(await bench.run());
}
process.exit(0);
