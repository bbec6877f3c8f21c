let pressing = false;

const RELEASES = ['pointerup', 'pointercancel'];
const onRelease = (listener: () => void, signal?: AbortSignal) => {
  for (const event of RELEASES) window.addEventListener(event, listener, { capture: true, signal });
};

window.addEventListener(
  'pointerdown',
  ({ target }) => {
    // The list of a choice opens at once, and takes the release for itself.
    pressing = !(target instanceof HTMLSelectElement);
  },
  { capture: true },
);
onRelease(() => {
  pressing = false;
});

/**
 * Runs at once, or when the pointer is released. A press that leads out of a text box is still on its way to a button,
 * and what the screen says of the text could move that button from under it.
 */
export function afterPress(work: () => unknown): void {
  if (!pressing) return void work();
  const waiting = new AbortController();
  onRelease(() => {
    waiting.abort();
    void work();
  }, waiting.signal);
}
