import type { ReactElement } from 'react';
import { renderToStaticMarkup } from 'react-dom/server';

/** Returns the text that a template prints, line by line. Each table cell ends with a bar. */
export const linesOf = (template: ReactElement): string[] =>
  renderToStaticMarkup(template)
    .replace(/<\/(tr|h1|h2|h3|p|li|header)>/g, '\n')
    .replace(/<\/t[hd]>/g, '|')
    .replace(/<[^>]+>/g, '')
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean);
