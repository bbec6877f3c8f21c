import '@fontsource-variable/source-sans-3/wght.css';
import './common.css';
import type { ReactNode } from 'react';
import { createRoot } from 'react-dom/client';
import { pressWhatItBeganOn } from './began-on';
import { watchWhereSheGoesOn } from './gone-on';
import { holdHerForm } from './held-form';
import { passOverWhatIsNotMeant } from './not-meant';

/** Draws a page into its element `root`, with the font and the common styles. */
export function startPage(content: ReactNode): void {
  const root = document.getElementById('root');
  if (!root) throw new Error('root element missing');
  // First, or a second press would count as one on whatever lies there once its button has moved away.
  pressWhatItBeganOn();
  passOverWhatIsNotMeant();
  watchWhereSheGoesOn();
  holdHerForm();
  // What fails while drawing is shown in its place. It may name a child, so it is not logged.
  createRoot(root, { onCaughtError: () => {} }).render(content);
}
