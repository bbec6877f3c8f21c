/*
 * Checks that the real export matrix keeps its rules, that its lookups refuse whatever is not
 * listed, and that `validateMatrix` names the broken rule for each kind of malformed row.
 */
import { describe, expect, it } from 'vitest';
import {
  EXPORT_MATRIX,
  FIELD_GROUPS,
  isGroupAllowed,
  isStudentBearing,
  type MatrixRow,
  validateMatrix,
} from './matrix';

describe('the export matrix', () => {
  it('keeps its own rules and leaves no group without a document', () => {
    validateMatrix();
    const granted = new Set<string>(EXPORT_MATRIX.flatMap((row) => row.groups));
    expect(Object.keys(FIELD_GROUPS).filter((group) => !granted.has(group))).toEqual([]);
  });

  it('grants exactly what is listed', () => {
    expect(isGroupAllowed('grade-summary', 'GRD')).toBe(true);
    // Permission for the full date of birth does not include the birthday.
    expect(isGroupAllowed('emergency-sheet', 'ID-BF')).toBe(true);
    expect(isGroupAllowed('emergency-sheet', 'ID-B')).toBe(false);
    expect(isGroupAllowed('unknown', 'GRD')).toBe(false);
    // All three have no field groups to show: the plan counts only through
    // `studentBearingFreeText`, the recovery card has no such mark, and the last id has no row.
    expect(['sub-packet-plan', 'recovery-card', 'unknown'].map(isStudentBearing)).toEqual([
      true,
      false,
      false,
    ]);
  });

  it.each([
    [['a b'], [], 'looks like a combined-ID row'],
    [['Card'], [], 'is not a lowercase kebab-case id'],
    [['card', 'card'], [], 'appears in more than one matrix row'],
    [['card'], ['GRD', 'GRD'], 'lists field group "GRD" twice'],
    [['card'], ['XXX'], 'uses undeclared field group "XXX"'],
  ])('refuses %j with %j', (ids, groups, problem) => {
    // The module and audience are fillers, since `validateMatrix` reads only ids and groups. The
    // cast below admits groups like `XXX` that the type forbids.
    const rows = ids.map((templateId) => ({ templateId, owningModule: 'M3', audience: 'teacher', groups }));
    expect(() => validateMatrix(rows as MatrixRow[])).toThrow(problem);
  });
});
