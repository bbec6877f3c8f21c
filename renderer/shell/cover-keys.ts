/**
 * While the cover is up, no key but Tab reaches the page. The listener is set when the program loads, so
 * that it is asked before those of any screen; a key's own default action, such as Enter on a button, stays.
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
