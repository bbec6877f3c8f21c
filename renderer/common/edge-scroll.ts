/** In pixels: how near an edge counts, and how far one step goes. */
const EDGE = 24;
const STEP = 8;

const STEP_MS = 16;
/** Whoever only passes an edge, or lets go there, finds everything where it was. */
const REST_MS = 300;

/** Moves a list along, or the whole screen, while the pointer rests at an edge behind which it goes on. */
export function scrollAtEdges(pointer: { x: number; y: number }) {
  let rested = 0;
  return setInterval(() => {
    const way = wayOn(pointer);
    rested = way ? rested + STEP_MS : 0;
    if (way && rested > REST_MS) way.box.scrollBy(way.across * STEP, way.down * STEP);
  }, STEP_MS);
}

/** The innermost box at whose edge the pointer is, and that has more to show there. */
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

/** Beside the window counts as its edge. */
const within = (at: number, size: number) => Math.min(Math.max(at, 0), size - 1);

/** -1 towards the start, 1 towards the end. */
function side(at: number, start: number, end: number, scrolled: number, most: number): number {
  if (at < start + EDGE && scrolled > 0) return -1;
  // Scrolled lengths have fractions.
  return at > end - EDGE && scrolled < most - 1 ? 1 : 0;
}
