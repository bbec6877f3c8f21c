import '@fontsource-variable/source-sans-3/wght.css';
import './common.css';
import type { ReactNode } from 'react';
import { createRoot } from 'react-dom/client';
import { ignoreAccidentalPresses } from './interactions/accidental-presses';
import { retargetClicks } from './interactions/retarget-clicks';
import { anchorScrollToForm } from './interactions/scroll-anchor';
import { watchUserActivity } from './interactions/user-activity';

/** Renders a page into its element `root`, with the font and the common styles. */
export function mountPage(content: ReactNode): void {
  const root = document.getElementById('root');
  if (!root) throw new Error('root element missing');
  // Has to be first, so that `ignoreAccidentalPresses` gets each click on the right control. Otherwise, if a button moves
  // away during the second press of a double click, the click would count for whatever is in its place by now.
  retargetClicks();
  ignoreAccidentalPresses();
  watchUserActivity();
  anchorScrollToForm();
  // An error boundary shows errors that occur while rendering. They may name a child, so they are not logged.
  createRoot(root, { onCaughtError: () => {} }).render(content);
}
