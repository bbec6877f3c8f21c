import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';

const LIST = join(dirname(createRequire(import.meta.url).resolve('lucide-react')), '../esm/lucide-react.mjs');

/** For esbuild, which would read all two thousand icons for the few that a page draws. */
export const onlyUsedIcons = {
  name: 'only-used-icons',
  setup({ onResolve, onLoad }) {
    const files = new Map();
    for (const [, names, file] of readFileSync(LIST, 'utf8').matchAll(/export \{([^}]+)\} from '(.+?)'/g))
      for (const [, name] of names.matchAll(/default as (\w+)/g)) files.set(name, file);

    onResolve({ filter: /^lucide-react$/ }, ({ importer }) => ({
      path: importer,
      namespace: 'icons',
      sideEffects: false,
    }));
    onLoad({ filter: /./, namespace: 'icons' }, ({ path }) => {
      const [, names = ''] = /import \{([^}]+)\} from 'lucide-react'/.exec(readFileSync(path, 'utf8')) ?? [];
      const icons = names.match(/(?<!type\s+|\w)[A-Z]\w*/g) ?? [];
      return {
        contents: icons.map((icon) => `export { default as ${icon} } from '${files.get(icon)}';`).join('\n'),
        resolveDir: dirname(LIST),
      };
    });
  },
};
