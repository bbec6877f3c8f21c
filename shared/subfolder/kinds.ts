export const PROCEDURE_KINDS = [
  'arrival',
  'dismissal',
  'bathroom',
  'tech',
  'drills',
  'helpers',
  'other',
] as const;
export type ProcedureKind = (typeof PROCEDURE_KINDS)[number];
