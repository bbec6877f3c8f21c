/**
 * A row that she removes with the mouse leaves its room until the mouse has left the list, as tabs do in a browser: the next
 * one would come there just as she presses for another.
 */

/** What she pressed last with all that it stood in, if it was with the mouse. */
let pressed: readonly EventTarget[] = [];

export const usesMouse = () => pressed.length > 0;

/** Several lists that are one to her, one below the other, stand in `data-one-list`. */
function isUnderHerMouse(row: Element) {
  const list = row.closest('table, [data-one-list]') ?? row.parentElement;
  return list?.matches(':hover') && pressed.includes(list);
}

/** The rows of a list, without the room of those that have gone. */
export const rowsOf = (list: Element | null) =>
  [...(list?.children ?? [])].filter((each) => !each.matches('.row-gone'));

const heights = new Map<Element, number>();

/** All rows of a list can go at once, as she leaves it: they are measured together, before the first of them has gone. */
function heightOf(row: Element): number | undefined {
  if (!heights.has(row)) {
    for (const each of row.parentElement?.children ?? [])
      heights.set(each, each.getBoundingClientRect().height);
    queueMicrotask(() => heights.clear());
  }
  return heights.get(row);
}

/** Asked while the row is still there. */
export function roomOf(row: HTMLElement): HTMLElement | undefined {
  if (!isUnderHerMouse(row)) return undefined;
  const room = row.cloneNode() as HTMLElement;
  room.removeAttribute('id');
  room.classList.add('row-gone');
  room.style.height = `${heightOf(row)}px`;
  row.before(room);
  return room;
}

/** Whoever goes on with the keyboard sees the list close up as well. */
function hear(touch: Event): void {
  if (touch.type !== 'mouseover') pressed = touch.type === 'pointerdown' ? touch.composedPath() : [];
  for (const room of document.querySelectorAll('.row-gone')) if (!isUnderHerMouse(room)) room.remove();
}

// Not `mouseleave`: once the row under the mouse has gone, the browser can forget to tell.
for (const event of ['pointerdown', 'keydown', 'mouseover'])
  document.addEventListener(event, hear, { capture: true });
