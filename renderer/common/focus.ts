/** Ids of fields that another screen sends the focus to. */
export const FIELD = {
  yearLabel: 'ylabel',
  className: 'sname',
  studentFirstName: 'add-first',
  calendarFrom: 'cal-from',
} as const;

/** Focuses a field of a screen that may still be drawing, for some two seconds. */
export function focusById(id: string, triesLeft = 120): void {
  const element = document.getElementById(id);
  if (element) {
    element.focus();
    element.scrollIntoView({ block: 'center' });
  } else if (triesLeft > 0) {
    requestAnimationFrame(() => focusById(id, triesLeft - 1));
  }
}
