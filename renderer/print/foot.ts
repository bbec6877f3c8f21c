/** The height of a page in CSS pixels, without its margins. A fraction of a pixel more starts a second page. */
export const PAGE_HEIGHT = 960;

/**
 * Prints the sheet's title and page number on every page, so that a loose page can be recognized. Only sheets that are
 * longer than a page get this line, and each counts its own pages. With several sheets, the number of pages ("of 3") is left
 * out: the browser knows it only for the whole document.
 */
export function printFeet(): void {
  const sheets = [...document.querySelectorAll<HTMLElement>('.sheet-letter')];
  const total = sheets.length === 1 ? ' " of " counter(pages)' : '';
  const rules = sheets.map((sheet, index) => {
    const { foot } = sheet.dataset;
    if (!foot || sheet.getBoundingClientRect().height <= PAGE_HEIGHT) return '';
    const name = `sheet-${index}`;
    sheet.style.setProperty('page', name);
    sheet.dataset.runsOver = '';
    return `@page ${name} {
      counter-increment: ${name};
      @bottom-left { content: "${CSS.escape(foot)}" }
      @bottom-right { content: "page " counter(${name})${total} }
    }`;
  });
  const style = new CSSStyleSheet();
  style.replaceSync(rules.join('\n'));
  document.adoptedStyleSheets = [style];
}
