/**
 * While the privacy cover is shown, the page gets no key events, except those of the Tab key. The listeners are added when
 * the program loads, so they run before those of any screen. They do not prevent what the browser itself does with a key,
 * such as pressing the focused button on Enter.
 */
let covered = false;

export function holdKeys(hold: boolean): void {
  covered = hold;
}

for (const event of ['keydown', 'keypress', 'keyup'] as const) {
  window.addEventListener(
    event,
    (key) => {
      if (covered && key.key !== 'Tab') key.stopImmediatePropagation();
    },
    true,
  );
}
