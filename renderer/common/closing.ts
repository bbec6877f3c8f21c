/**
 * For a list that has one form open at a time: `setOpen(closing(id))`. An answer that comes late closes the form it is
 * about, not the one that she has opened since.
 */
export const closing =
  <Thing>(its: Thing) =>
  (open: Thing | null): Thing | null =>
    open === its ? null : open;
