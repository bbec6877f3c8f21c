import type { ReactElement } from 'react';
import { renderToStaticMarkup } from 'react-dom/server';

/** What a template prints, line by line, with a bar behind each cell of a table. */
export const linesOf = (template: ReactElement): string[] =>
  renderToStaticMarkup(template)
    .replace(/<\/(tr|h1|h2|h3|p|li|header)>/g, '\n')
    .replace(/<\/t[hd]>/g, '|')
    .replace(/<[^>]+>/g, '')
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean);
