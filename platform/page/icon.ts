/** Five tally marks. The desktop shows this icon beside the window's name. */
const DRAWING = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 32 32"><rect width="32" height="32" rx="6" fill="#1d352d"/>
<path d="M9 8v16M14 8v16M19 8v16M24 8v16M6 21 27 11" stroke="#efc06c" stroke-width="2.6" stroke-linecap="round"/></svg>`;

export const ICON = `data:image/svg+xml,${encodeURIComponent(DRAWING)}`;
