import type { Page } from '../browser/pages';
import { answerRequests, type RequestRules } from '../browser/requests';
import { frameScript } from './frame';

/**
 * Prepares the isolated frames of a page (see `WindowOptions.scriptApart`). Each has its own process, so it needs the page's
 * request rules and `frameScript` again. It cannot load a script, so this runs the window's script in it.
 */
export function prepareFramesApart(page: Page, rules: RequestRules, script = () => ''): void {
  page.on('Target.attachedToTarget', ({ sessionId, targetInfo: { targetId } }) => {
    const frame = { ...page.browser.session(sessionId), targetId };
    answerRequests(frame, rules, { mayNavigate: () => false, onFailure: () => {} });
    const expression = `${frameScript('')}\n${script()}`;
    // Fails if the frame closes meanwhile. Then it needs no script.
    frame.send('Runtime.evaluate', { expression, allowUnsafeEvalBlockedByCSP: false }).catch(() => undefined);
  });
  page
    .send('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: false,
      flatten: true,
      filter: [{ type: 'iframe' }],
    })
    .catch(() => undefined);
}
