// Bundles the program into dist/: main.js, the bridges, and the pages with their styles and fonts.
import { existsSync, mkdirSync, readFileSync, renameSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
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

/** Has the browser compile a whole file while it reads it, beside other work, and not piece by piece as the page draws. */
const COMPILE_AT_ONCE = '//# allFunctionsCalledOnLoad\n';

/** What pages share stands in files of its own. Each page names them, so that they are all read side by side. */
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
    // What a page imports later is an entry point as well.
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

/** The library for PDF files asks for its decoder of JPEG 2000 by a name that it puts together, which no bundler follows. */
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
  // Built beside the last one and then put in its place, so that a program that runs meanwhile misses no file.
  const dist = join(root, `dist-${process.pid}`);
  const began = new Date();
  mkdirSync(join(dist, 'pages'), { recursive: true });
  await Promise.all([
    build({
      ...node,
      // In a file of its own the bootstrap runs before the packages load, which could keep a way to the network.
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
    // Apart, so that nothing of it is in the program.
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
  // What is saved from now on is newer than this.
  utimesSync(dist, began, began);
  const current = join(root, 'dist');
  const last = `${dist}-last`;
  if (existsSync(current)) renameSync(current, last);
  renameSync(dist, current);
  rmSync(last, { recursive: true, force: true });
}

if (process.argv[1] === fileURLToPath(import.meta.url)) await buildProgram();
