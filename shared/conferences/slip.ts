/** How every warning ends that a change contradicts a slip which went home. The screen knows it by that, and asks. */
export const SLIP_WARNING_END =
  ', and nothing in this app reaches them — they will turn up on the slip unless somebody tells them.';
