import '@fontsource-variable/source-sans-3/wght.css';
import './common.css';
import type { ReactNode } from 'react';
import { createRoot } from 'react-dom/client';
import { pressWhatItBeganOn } from './began-on';
import { watchWhereSheGoesOn } from './gone-on';
import { holdHerForm } from './held-form';
import { passOverWhatIsNotMeant } from './not-meant';

/** Renders a page into its element `root`, with the font and the common styles. */
export function startPage(content: ReactNode): void {
  const root = document.getElementById('root');
  if (!root) throw new Error('root element missing');
  // Has to be first. If a button moves away during the second press of a double click, `passOverWhatIsNotMeant` would
  // otherwise take that for a press on whatever is there by now.
  pressWhatItBeganOn();
  passOverWhatIsNotMeant();
  watchWhereSheGoesOn();
  holdHerForm();
  // An error boundary shows errors that occur while rendering. They may name a child, so they are not logged.
  createRoot(root, { onCaughtError: () => {} }).render(content);
}
