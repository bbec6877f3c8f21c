import { PAGE_HEIGHT } from './foot';

/** Up to this many CSS pixels can stay empty before a page break, so that a heading stays with its text. */
const LEFT_AT_A_BREAK = 100;

/** Shows as many of the optional lines to write on as fit on the last page. They never add a page. */
export function fitLines(): void {
  for (const sheet of document.querySelectorAll<HTMLElement>('.sheet-letter')) {
    // Every heading gets its first line before any gets a second one.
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
