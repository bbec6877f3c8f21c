/** In pixels. A hand may tremble this much during a press. Further away, the teacher has changed her mind. */
const TREMBLE = 8;

const CONTROL = 'button, a, summary, label, input';

/**
 * Gives each click to the control on which the press began. Something that closes or opens above can move that control away
 * before the mouse button is released, and the browser would then click nothing.
 */
export function retargetClicks(): void {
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
    // Without this, a press that begins on a check box and ends on its label would click the box twice.
    event.preventDefault();
    pressed.dispatchEvent(new MouseEvent('click', event));
  });
}
