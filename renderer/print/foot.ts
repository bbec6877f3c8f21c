/** A page at 96 dots an inch, without its margins. The browser begins a second one for the smallest part of a dot more. */
export const PAGE_HEIGHT = 960;

/**
 * A page that has come loose still says what it is: each sheet that runs over one page gets a line in the margin of all
 * its pages, with numbers of its own. The browser says how many there are only for the whole document.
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
