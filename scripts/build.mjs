// Bundles the program into dist/: main.js, the bridges, and the pages with their styles and fonts.
import { existsSync, mkdirSync, readFileSync, renameSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';

const root = fileURLToPath(new URL('..', import.meta.url));

/** The names of the pages in dist/pages, with the path of their .html and .tsx files. */
const PAGES = {
  index: 'renderer/index',
  print: 'renderer/print/print',
  presentation: 'renderer/projector/presentation',
};

const common = { absWorkingDir: root, bundle: true, logLevel: 'warning', legalComments: 'none' };
const node = { ...common, platform: 'node', format: 'esm', target: 'node20', packages: 'external' };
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

/**
 * Makes the browser compile the whole file while it loads, in parallel to other work. Otherwise it compiles one function
 * after the other while it draws the page.
 */
const COMPILE_AT_ONCE = '//# allFunctionsCalledOnLoad\n';

/**
 * Builds pages. Code that several pages share goes into files of its own. Each page names these files, so that the browser
 * loads all of them at the same time.
 */
async function buildPages(pages, outdir) {
  const entryPoints = Object.entries(pages).map(([name, path]) => ({ in: `${path}.tsx`, out: name }));
  const { metafile } = await build({
    ...browser,
    entryPoints,
    outdir,
    format: 'esm',
    splitting: true,
    metafile: true,
  });
  for (const [path, { entryPoint, imports, inputs }] of Object.entries(metafile.outputs)) {
    const file = join(root, path);
    // Only these entry points are pages. A module that a page imports later also has an `entryPoint`.
    if (entryPoints.some((page) => page.in === entryPoint)) {
      const shared = imports
        .filter(({ kind }) => kind === 'import-statement')
        .map((chunk) => `<script type="module" src="${basename(chunk.path)}"></script>`);
      const page = readFileSync(join(root, entryPoint.replace(/tsx$/, 'html')), 'utf8');
      writeFileSync(file.replace(/js$/, 'html'), page.replace('<script', `${shared.join('')}<script`));
    } else if (Object.keys(inputs).some((input) => input.includes('/react-dom/'))) {
      writeFileSync(file, COMPILE_AT_ONCE + readFileSync(file, 'utf8'));
    }
  }
}

/**
 * The PDF library imports its decoder for JPEG 2000 by a name that it puts together at run time, which no bundler can
 * follow. This inserts the fixed name.
 */
const jpeg2000InPdf = {
  name: 'jpeg-2000-in-pdf',
  setup: ({ onLoad }) =>
    onLoad({ filter: /pdf\.worker\.mjs$/ }, async ({ path }) => ({
      contents: (await readFile(path, 'utf8')).replace(
        /import\([^()]*\bpath\)/,
        "import('../wasm/openjpeg_nowasm_fallback.js')",
      ),
    })),
};

export async function buildProgram() {
  // Builds into a new folder, which then replaces the old one. So a program that is running meanwhile never misses a file.
  const dist = join(root, `dist-${process.pid}`);
  const began = new Date();
  mkdirSync(join(dist, 'pages'), { recursive: true });
  await Promise.all([
    build({
      ...node,
      // The bootstrap has a file of its own, so that it runs before any package loads. Otherwise a package could keep a
      // function that reaches the network.
      entryPoints: {
        main: 'main/index.ts',
        bootstrap: 'main/bootstrap.ts',
        'testing/launch': 'e2e/launch.ts',
        'testing/dev': 'sample/dev.ts',
      },
      splitting: true,
      outdir: dist,
      keepNames: true,
      sourcemap: true,
    }),
    // Builds the sample separately, so that none of it gets into the program's files.
    build({ ...node, entryPoints: { home: 'sample/home.ts' }, outdir: join(dist, 'testing') }),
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
      entryPoints: { pdf: 'renderer/files/pdf-reader.ts' },
      outdir: join(dist, 'bridge'),
      format: 'iife',
      define: { ...browser.define, 'import.meta.url': '""' },
      keepNames: false,
      plugins: [jpeg2000InPdf],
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
  // Dates the build back to its start: files that are saved during the build count as newer.
  utimesSync(dist, began, began);
  const current = join(root, 'dist');
  const last = `${dist}-last`;
  if (existsSync(current)) renameSync(current, last);
  renameSync(dist, current);
  rmSync(last, { recursive: true, force: true });
}

if (process.argv[1] === fileURLToPath(import.meta.url)) await buildProgram();
