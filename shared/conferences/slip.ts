/**
 * A family can have a printed slip with the time and place of its conference. If a change contradicts the slip, the main
 * process refuses it with a warning that ends with this text. By that ending, the screen recognizes the warning, and asks
 * the teacher whether to make the change anyway.
 */
export const SLIP_WARNING_END =
  ', and nothing in this app reaches them — they will turn up on the slip unless somebody tells them.';
