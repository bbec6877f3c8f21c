import { randomUUID } from 'node:crypto';
import type { GroupMode } from '#shared/groups/kinds';
import type { GroupOfSet, GroupSet, GroupSetSummary, PairConstraint } from '#shared/groups/replies';
import { goesBy, type StudentName } from '#shared/roster/names';
import { nowIso, todayIso } from '#shared/time';
import { type Owned, ownedBy } from '../db/rows';
import { type Db, inTransaction, sql } from '../db/sql';
import { assertClassYearOpen, assertYearOpen } from '../db/year';
import { aliasSetsFor } from '../roster';
import { constraintsFor } from './constraints';
import { GroupsError } from './error';
import { levelMap } from './levels';
import { togetherCount as countIn, type GroupSizing, makeGroups, pairsIn } from './maker';
import { type RandomSource, systemRandom } from './random';
import { enrolledOn, presentOn } from './roster';

/** A group set is a class divided into groups. Every set is kept, even without a name, to show who has worked with whom. */

const SUMMARY = `SELECT id, section_id AS sectionId, name, subject_id AS subjectId, mode, generated_on AS generatedOn,
    (SELECT count(*) FROM group_set_group WHERE group_set_id = group_set.id) AS groupCount,
    (SELECT count(DISTINCT student_id) FROM group_set_group JOIN group_member ON group_id = group_set_group.id
     WHERE group_set_id = group_set.id) AS memberCount
  FROM group_set`;

export function readGroupSet(db: Db, groupSetId: string): GroupSet | null {
  const set = sql<GroupSetSummary>(db, `${SUMMARY} WHERE id = ?`).get(groupSetId);
  if (!set) return null;
  const groups = sql<Omit<GroupOfSet, 'members'>>(
    db,
    'SELECT id, label, sort FROM group_set_group WHERE group_set_id = ? ORDER BY sort',
  ).all(groupSetId);
  const members = sql<Owned<StudentName & { id: string }>>(
    db,
    // If two records of a child were merged, the child can be in two groups. Only the first one counts.
    `SELECT group_id AS owner, student.id, first_name, last_name, preferred_name, min(group_set_group.sort)
     FROM group_set_group JOIN group_member ON group_id = group_set_group.id
       JOIN student ON student.id = student_id
     WHERE group_set_id = ? GROUP BY student.id ORDER BY last_name, first_name, student.id`,
  ).all(groupSetId);
  return {
    ...set,
    groups: groups.map((group) => ({
      ...group,
      members: ownedBy(members, group.id).map((child) => ({ id: child.id, goesBy: goesBy(child) })),
    })),
  };
}

/** Sorted from newest to oldest. */
export function listGroupSets(
  db: Db,
  sectionId: string,
  { namedOnly = false, limit = 50 }: { namedOnly?: boolean; limit?: number } = {},
): GroupSetSummary[] {
  return sql<GroupSetSummary>(
    db,
    `${SUMMARY} WHERE section_id = ? ${namedOnly ? 'AND name IS NOT NULL' : ''}
     ORDER BY generated_on DESC, created_at DESC, rowid DESC LIMIT ?`,
  ).all(sectionId, limit);
}

/** How many dates `pairHistory` looks back. Dates without groups do not count. */
export const REPEAT_LOOKBACK_DATES = 6;

/**
 * Returns on how many dates each pair shared a group, by `pairKey`. Several tries on one day count as one, and do not push
 * an older day out of the lookback. If `before` is given, later dates do not count.
 */
export function pairHistory(
  db: Db,
  sectionId: string,
  { lookbackDates = REPEAT_LOOKBACK_DATES, before }: { lookbackDates?: number; before?: string } = {},
): Map<string, number> {
  const places = sql<{ date: string; groupId: string; studentId: string }>(
    db,
    `SELECT generated_on AS date, group_id AS groupId, student_id AS studentId
     FROM group_set JOIN group_set_group ON group_set_id = group_set.id
       JOIN group_member ON group_id = group_set_group.id
     WHERE section_id = :sectionId AND generated_on IN
       (SELECT DISTINCT generated_on FROM group_set
        WHERE section_id = :sectionId AND (:before IS NULL OR generated_on <= :before)
        ORDER BY generated_on DESC LIMIT :lookbackDates)`,
  ).all({ sectionId, before: before ?? null, lookbackDates: Math.max(lookbackDates, 1) });

  const groupsOn = new Map<string, Map<string, string[]>>();
  for (const { date, groupId, studentId } of places) {
    const groups = groupsOn.get(date) ?? new Map<string, string[]>();
    groupsOn.set(date, groups.set(groupId, [...(groups.get(groupId) ?? []), studentId]));
  }
  const dates = new Map<string, number>();
  for (const groups of groupsOn.values())
    for (const pair of new Set(pairsIn([...groups.values()]))) dates.set(pair, (dates.get(pair) ?? 0) + 1);
  return dates;
}

/** Returns on how many dates two children of a class worked together, without the limit of `REPEAT_LOOKBACK_DATES`. */
export const togetherCount = (db: Db, sectionId: string, a: string, b: string): number =>
  countIn(pairHistory(db, sectionId, { lookbackDates: 10_000 }), a, b);

interface Generation extends GroupSizing {
  yearId: string;
  sectionId: string;
  date?: string;
  mode: GroupMode;
  subjectId?: string | null;
  excludeAbsent?: boolean;
}

export function generateGroups(
  db: Db,
  { date = todayIso(), excludeAbsent = true, ...wanted }: Generation,
  rng: RandomSource = systemRandom,
): { set: GroupSet; unsatisfied: PairConstraint[] } {
  const { yearId, sectionId, mode, subjectId = null } = wanted;
  assertYearOpen(db, yearId);
  const studentIds = (excludeAbsent ? presentOn : enrolledOn)(db, sectionId, date);
  if (studentIds.length === 0)
    throw new GroupsError('There is nobody to group: no student is enrolled and present that day.');
  if (mode === 'balanced' && !subjectId)
    throw new GroupsError('Balanced groups are balanced by one subject’s tags — choose the subject.');

  const { groups, unsatisfied } = makeGroups(
    {
      ...wanted,
      studentIds,
      constraints: constraintsFor(db, sectionId),
      levels: mode === 'balanced' && subjectId ? levelMap(db, sectionId, subjectId) : undefined,
      pairHistory: mode === 'minimize-repeats' ? pairHistory(db, sectionId) : undefined,
    },
    rng,
  );
  return { set: addSet(db, { yearId, sectionId, mode, subjectId, date, name: null, groups }), unsatisfied };
}

interface ManualSet {
  yearId: string;
  sectionId: string;
  date?: string;
  groups: string[][];
  name?: string | null;
}

export function createManualGroupSet(
  db: Db,
  { date = todayIso(), name = null, ...set }: ManualSet,
): GroupSet {
  assertYearOpen(db, set.yearId);
  return addSet(db, { ...set, date, name, mode: 'manual', subjectId: null });
}

interface NewSet extends Required<ManualSet> {
  mode: GroupSet['mode'];
  subjectId: string | null;
}

function addSet(db: Db, { groups, ...set }: NewSet): GroupSet {
  const id = randomUUID();
  inTransaction(db, () => {
    sql(
      db,
      `INSERT INTO group_set (id, year_id, section_id, name, subject_id, mode, generated_on, created_at, updated_at)
       VALUES (:id, :yearId, :sectionId, :name, :subjectId, :mode, :date, :now, :now)`,
    ).run({ ...set, id, now: nowIso() });
    writeGroups(db, id, groups);
  });
  return readGroupSet(db, id) as GroupSet;
}

function writeGroups(db: Db, groupSetId: string, groups: string[][]): void {
  // A screen may still show two records that have since been merged into one child. The child stays in the first group.
  const recordsOf = aliasSetsFor(db, groups.flat());
  const placed = new Set<string>();
  for (const [sort, studentIds] of groups.entries()) {
    const groupId = randomUUID();
    sql(db, 'INSERT INTO group_set_group (id, group_set_id, label, sort) VALUES (?, ?, ?, ?)').run(
      groupId,
      groupSetId,
      `Group ${sort + 1}`,
      sort,
    );
    for (const [studentId = ''] of studentIds.map((id) => recordsOf.get(id) ?? [id])) {
      if (placed.has(studentId)) continue;
      placed.add(studentId);
      sql(db, 'INSERT INTO group_member (id, group_id, student_id) VALUES (?, ?, ?)').run(
        randomUUID(),
        groupId,
        studentId,
      );
    }
  }
}

/** `groups` is the whole new arrangement, not only the group of the child who was moved. */
export function replaceGroupMembers(db: Db, groupSetId: string, groups: string[][]): GroupSet {
  const set = readGroupSet(db, groupSetId);
  if (!set) throw new GroupsError('That grouping no longer exists.');
  assertClassYearOpen(db, set.sectionId);
  const studentIds = groups.flat();
  if (new Set(studentIds).size < studentIds.length)
    throw new GroupsError('A student cannot be in two groups of one grouping.');

  inTransaction(db, () => {
    sql(db, 'DELETE FROM group_set_group WHERE group_set_id = ?').run(groupSetId);
    writeGroups(db, groupSetId, groups);
    sql(db, 'UPDATE group_set SET updated_at = ? WHERE id = ?').run(nowIso(), groupSetId);
  });
  return readGroupSet(db, groupSetId) as GroupSet;
}

/** Saves a group set under a name, for reuse. Null removes the name, but the set stays in the history. */
export function nameGroupSet(db: Db, groupSetId: string, name: string | null): void {
  const kept = name === null ? null : name.trim();
  if (kept === '') throw new GroupsError('A saved grouping needs a name.');
  sql(db, 'UPDATE group_set SET name = ?, updated_at = ? WHERE id = ?').run(kept, nowIso(), groupSetId);
}
