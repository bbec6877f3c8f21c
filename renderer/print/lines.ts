import { PAGE_HEIGHT } from './foot';

/** A page can end this much earlier than it has to, so that no heading parts from its text. */
const LEFT_AT_A_BREAK = 100;

/** Lines that only offer room to write take what is left on the last page. They never cost the paper another one. */
export function fitLines(): void {
  for (const sheet of document.querySelectorAll<HTMLElement>('.sheet-letter')) {
    // A second line under a heading comes after the first ones of all.
    const lines = ['.if-room:not(.if-room + *)', '.if-room + .if-room'].flatMap((which) => [
      ...sheet.querySelectorAll<HTMLElement>(which),
    ]);
    const height = () => sheet.getBoundingClientRect().height;
    for (const line of lines) line.hidden = true;
    const pages = Math.ceil(height() / PAGE_HEIGHT);
    const room = pages * PAGE_HEIGHT - (pages - 1) * LEFT_AT_A_BREAK;
    for (const line of lines) {
      line.hidden = false;
      if (height() <= room) continue;
      line.hidden = true;
      break;
    }
  }
}
