import type { Page } from '../browser/pages';
import { answerRequests, type RequestRules } from '../browser/requests';
import { frameScript } from './frame';

/**
 * A frame that may not reach the page around it has a process of its own, where nothing holds that was settled with the
 * page. It can load no script, so the window's script for such frames is run in it from here.
 */
export function prepareFramesApart(page: Page, rules: RequestRules, script = () => ''): void {
  page.on('Target.attachedToTarget', ({ sessionId, targetInfo: { targetId } }) => {
    const frame = { ...page.browser.session(sessionId), targetId };
    answerRequests(frame, rules, { mayNavigate: () => false, onFailure: () => {} });
    const expression = `${frameScript('')}\n${script()}`;
    // A frame that closes meanwhile needs none.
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
