/** In pixels. A hand that trembles so far has only pressed, and whoever drags further has changed her mind. */
const TREMBLE = 8;

const CONTROL = 'button, a, summary, label, input';

/**
 * A press is for what it began on. Something that closes or comes in above can move that away before she lets go, and the
 * browser then presses nothing.
 */
export function pressWhatItBeganOn(): void {
  let began: HTMLElement | null = null;
  let from = { x: 0, y: 0 };
  const hear = (name: 'mousedown' | 'click', listener: (event: MouseEvent) => void) =>
    window.addEventListener(name, listener, { capture: true });

  hear('mousedown', ({ target, x, y }) => {
    began = (target as Element).closest<HTMLElement>(CONTROL) ?? (target as HTMLElement);
    from = { x, y };
  });
  hear('click', (event) => {
    const pressed = began;
    began = null;
    const hasStayed = Math.hypot(event.x - from.x, event.y - from.y) <= TREMBLE;
    if (!pressed || !event.isTrusted || !hasStayed || pressed.contains(event.target as Node)) return;
    event.stopImmediatePropagation();
    // A label around both would press its control as well, and take the tick away again.
    event.preventDefault();
    pressed.dispatchEvent(new MouseEvent('click', event));
  });
}
