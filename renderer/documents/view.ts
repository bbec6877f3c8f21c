/** What the teacher has chosen at the top of the screen. */
export interface Context {
  yearId: string;
  sectionId: string | undefined;
  periodId: string | undefined;
}
