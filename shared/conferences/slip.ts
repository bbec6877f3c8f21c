/**
 * Every warning that a change contradicts a printed slip ends with this text. The screen recognizes the warning by it, and
 * asks the teacher.
 */
export const SLIP_WARNING_END =
  ', and nothing in this app reaches them — they will turn up on the slip unless somebody tells them.';
