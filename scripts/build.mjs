// Bundles the program into dist/: main.js, the bridges, and the pages with their styles and fonts.
import { copyFileSync, existsSync, mkdirSync, renameSync, rmSync, utimesSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';

const root = fileURLToPath(new URL('..', import.meta.url));

/** Page name in dist/pages, and where its .html and .tsx stand. */
const PAGES = {
  index: 'renderer/index',
  print: 'renderer/print/print',
  presentation: 'renderer/projector/presentation',
};

const common = { absWorkingDir: root, bundle: true, logLevel: 'warning', legalComments: 'none' };
const browser = {
  ...common,
  target: 'chrome120',
  jsx: 'automatic',
  minify: true,
  keepNames: true,
  define: { 'process.env.NODE_ENV': '"production"' },
  loader: { '.woff2': 'file' },
  assetNames: '[name]',
};

async function buildPages(pages, outdir) {
  const entryPoints = Object.fromEntries(Object.entries(pages).map(([name, path]) => [name, `${path}.tsx`]));
  await build({ ...browser, entryPoints, outdir, format: 'esm' });
  for (const name of Object.keys(entryPoints))
    copyFileSync(join(root, `${pages[name]}.html`), join(outdir, `${name}.html`));
}

export async function buildProgram() {
  // Built beside the last one and then put in its place, so that a program that runs meanwhile misses no file.
  const dist = join(root, `dist-${process.pid}`);
  const began = new Date();
  mkdirSync(join(dist, 'pages'), { recursive: true });
  await Promise.all([
    build({
      ...common,
      // In a file of its own the bootstrap runs before the packages load, which could keep a way to the network.
      entryPoints: {
        main: 'main/index.ts',
        bootstrap: 'main/bootstrap.ts',
        'testing/launch': 'e2e/launch.ts',
      },
      splitting: true,
      outdir: dist,
      platform: 'node',
      format: 'esm',
      target: 'node20',
      packages: 'external',
      keepNames: true,
      sourcemap: true,
    }),
    build({
      ...browser,
      entryPoints: {
        main: 'bridge/main.ts',
        projector: 'bridge/projector.ts',
        dialog: 'platform/desktop/dialog-page.ts',
      },
      outdir: join(dist, 'bridge'),
      format: 'iife',
    }),
    build({
      ...browser,
      entryPoints: { dialog: 'platform/desktop/dialog.css' },
      outdir: join(dist, 'bridge'),
      loader: { '.woff2': 'dataurl' },
    }),
    buildPages(PAGES, join(dist, 'pages')),
    buildPages({ widgets: 'renderer/widgets' }, join(dist, 'widgets')),
  ]);
  // What is saved from now on is newer than this.
  utimesSync(dist, began, began);
  const current = join(root, 'dist');
  const last = `${dist}-last`;
  if (existsSync(current)) renameSync(current, last);
  renameSync(dist, current);
  rmSync(last, { recursive: true, force: true });
}

if (process.argv[1] === fileURLToPath(import.meta.url)) await buildProgram();
