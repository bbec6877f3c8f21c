/** What is scrolled when the page is. */
const PAGE = 'main.content';

/**
 * A list grows by what she has sent, and the form under it would move away from under the mouse just as she presses there
 * again. The page moves along instead, as far as it can.
 */
export function holdHerForm(): void {
  let form: Element | null = null;
  let page: HTMLElement | null = null;
  let place = 0;
  const look = ({ target }: Event) => {
    if (page) page.style.overflowAnchor = '';
    form = (target as Element).closest(`${PAGE} form`);
    page = form?.closest<HTMLElement>(PAGE) ?? null;
    // The browser holds what stands first in the window, and both together would go too far.
    if (page) page.style.overflowAnchor = 'none';
    place = placeOnPage();
  };
  /** However far it is scrolled. */
  const placeOnPage = () => (form && page ? form.getBoundingClientRect().top + page.scrollTop : 0);
  for (const event of ['focusin', 'pointerdown', 'keydown']) document.addEventListener(event, look);

  const hold = () => {
    if (!page || !form?.checkVisibility()) return;
    const now = placeOnPage();
    if (now !== place) page.scrollBy(0, now - place);
    place = now;
  };
  new MutationObserver(hold).observe(document.body, { childList: true, subtree: true });
}
