/** In pixels. How near an edge the pointer has to be. */
const EDGE = 24;
/** In pixels. */
const STEP = 8;

const STEP_MS = 16;
/** Scrolling waits this long, so that nothing moves if the pointer only crosses an edge, or drops something there. */
const REST_MS = 300;

/** Scrolls a list, or the whole screen, while the pointer rests near an edge with more content behind it. */
export function scrollAtEdges(pointer: { x: number; y: number }) {
  let rested = 0;
  return setInterval(() => {
    const way = wayOn(pointer);
    rested = way ? rested + STEP_MS : 0;
    if (way && rested > REST_MS) way.box.scrollBy(way.across * STEP, way.down * STEP);
  }, STEP_MS);
}

/** Finds the innermost element that can scroll further at the edge near the pointer. */
function wayOn({ x, y }: { x: number; y: number }) {
  const [atX, atY] = [within(x, innerWidth), within(y, innerHeight)];
  for (let box = document.elementFromPoint(atX, atY); box; box = box.parentElement) {
    if (!/auto|scroll/.test(getComputedStyle(box).overflow)) continue;
    const { left, right, top, bottom } = box.getBoundingClientRect();
    const across = side(atX, left, right, box.scrollLeft, box.scrollWidth - box.clientWidth);
    const down = side(atY, top, bottom, box.scrollTop, box.scrollHeight - box.clientHeight);
    if (across || down) return { box, across, down };
  }
  return null;
}

/** A pointer outside the window counts as being at its edge. */
const within = (at: number, size: number) => Math.min(Math.max(at, 0), size - 1);

/** Returns -1 to scroll towards the start, 1 towards the end, and 0 for neither. */
function side(at: number, start: number, end: number, scrolled: number, most: number): number {
  if (at < start + EDGE && scrolled > 0) return -1;
  // `scrolled` can be a fraction, so at the end it may be slightly less than `most`.
  return at > end - EDGE && scrolled < most - 1 ? 1 : 0;
}
