// `npm run look -- roster` takes a picture of a screen in the sample year and prints where it lies.
// `npm run look -- roster "Open Ana" Academics --dark --size 1024x700` presses what has these names first.
// `npm run look -- gradebook "Subject=Science" "Save as PDF"` chooses in a field; a saved document gives its pages, too.
// `--every` in place of the last two takes four: both palettes, in the smallest window and in a large one.
// `npm run look -- all` goes through every screen; `--empty` does it before anything is entered.
// What an accessibility checker finds on a screen stands below its pictures.
// `npm run look -- --paper grade-summary child=Emma` gives the pages of a document.
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';
import { buildProgram } from './build.mjs';
import { installFonts, isBuilt } from './machine.mjs';

const root = fileURLToPath(new URL('..', import.meta.url));
process.chdir(root);
installFonts(root);
if (!isBuilt(root)) await buildProgram();
await build({
  entryPoints: ['scripts/pictures.ts'],
  outfile: 'dist/testing/look.js',
  bundle: true,
  platform: 'node',
  format: 'esm',
  target: 'node20',
  packages: 'external',
  logLevel: 'warning',
});
await import(new URL('../dist/testing/look.js', import.meta.url));
process.exit();
