/** What is scrolled when the page is. */
const PAGE = 'main.content';

/** It stands over the page, and does not move with it. */
const IN_PANEL = '.panel form';

/** Says at the top what could not be read. What a press came to has its room at the foot. */
const NEWS = '[role="alert"]:not(.answer > *)';

const isInSight = (node: Node) =>
  node instanceof Element && node.matches(NEWS) && node.getBoundingClientRect().bottom > 0;

/**
 * A list grows by what she has sent, and the form under it would move away from under the mouse just as she presses there
 * again. The page moves along instead, as far as it can, unless that would take away what she has to see.
 */
export function holdHerForm(): void {
  let form: Element | null = null;
  let page: HTMLElement | null = null;
  let place = 0;
  /** However far it is scrolled. */
  const placeOnPage = () => (form && page ? form.getBoundingClientRect().top + page.scrollTop : 0);
  const take = (next: Element | null) => {
    if (page) page.style.overflowAnchor = '';
    form = next;
    page = form?.closest<HTMLElement>(PAGE) ?? null;
    // The browser holds what stands first in the window, and both together would go too far.
    if (page) page.style.overflowAnchor = 'none';
    place = placeOnPage();
  };
  for (const event of ['focusin', 'pointerdown', 'keydown'])
    document.addEventListener(event, ({ target }) =>
      take((target as Element).closest(`${PAGE} form:not(${IN_PANEL})`)),
    );

  const hold = (changes: MutationRecord[] = []) => {
    if (!page) return;
    if (!form?.checkVisibility()) return take(null);
    const now = placeOnPage();
    const hasNews = now !== place && changes.some(({ addedNodes }) => [...addedNodes].some(isInSight));
    if (now !== place && !hasNews) page.scrollBy(0, now - place);
    place = now;
  };
  new MutationObserver(hold).observe(document.body, { childList: true, subtree: true });
  window.addEventListener('resize', () => hold());
}
