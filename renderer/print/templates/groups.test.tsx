import { expect, it } from 'vitest';
import type { TemplateId } from '#shared/print/templates';
import { classroom, insertRow, testDatabase } from '../../../main/db/testing';
import { assignWeek, createJob, setJobAssignment, updateJob } from '../../../main/groups/jobs';
import { createManualGroupSet, nameGroupSet } from '../../../main/groups/sets';
import { provenDocument } from '../../../main/print/testing/proof';
import { updateStudent } from '../../../main/roster/records';
import { linesOf } from '../../testing/paper';
import { groupsTemplates } from './groups';

const { 'job-board': JobBoard, 'group-print': GroupPrint, 'rotation-print': RotationPrint } = groupsTemplates;

function wallOfClass() {
  const db = testDatabase();
  const room = classroom(db);
  // Leaves one child in the class. The rotation sorts by student id, and ids are random in each run.
  db.prepare('DELETE FROM enrollment WHERE student_id <> ?').run(room.studentIds[1]);
  const page = <T extends TemplateId>(templateId: T, params: object) =>
    provenDocument(db, templateId, { sectionId: room.sectionId, ...params });
  return { db, ...room, page };
}

it('hangs up who has which job, under the name that it has now', () => {
  const { db, sectionId, yearId, page } = wallOfClass();
  const board = () => linesOf(<JobBoard {...page('job-board', { week: '2' })} />);
  expect(board()).toEqual(['Class jobs', 'No jobs have been assigned for this week yet.']);

  const { id } = createJob(db, sectionId, 'Line leader');
  assignWeek(db, { yearId, sectionId, week: 2, date: '2026-09-15' });
  updateJob(db, id, { name: 'Leader', active: false });
  createJob(db, sectionId, 'Librarian');
  assignWeek(db, { yearId, sectionId, week: 4, date: '2026-09-29' });
  expect(board()).toEqual([
    'Class jobs',
    expect.stringMatching(/^Room 12 · Week 3 · printed /),
    'LeaderBenny',
  ]);

  const rotation = (toWeek: string) =>
    linesOf(<RotationPrint {...page('rotation-print', { week: '2', toWeek })} />);
  expect(rotation('4').slice(1)).toEqual([
    expect.stringMatching(/^Room 12 · Weeks 3–5 · printed /),
    'Week|Leader|Librarian|',
    'Week 3|Benny||',
    'Week 4|||',
    'Week 5||Benny|',
    'A blank week is one nobody has filled yet — not a week without jobs.',
  ]);
  expect(rotation('1')).toEqual(['Job rotation', 'No jobs have been assigned in this span of weeks yet.']);
});

it('says which of two with one name is meant', () => {
  const db = testDatabase();
  const { yearId, sectionId, studentIds } = classroom(db);
  const [ana, benny, chloe] = studentIds;
  updateStudent(db, chloe, { preferred_name: 'Ana' });
  const { id: jobId } = createJob(db, sectionId, 'Leader');
  setJobAssignment(db, { sectionId, jobId, studentId: chloe, week: 2 });
  const groups = [[ana, benny], [chloe]];
  const { id: groupSetId } = createManualGroupSet(db, { yearId, sectionId, date: '2026-10-05', groups });
  const asked = { sectionId, groupSetId, week: '2' };
  expect([
    ...linesOf(<JobBoard {...provenDocument(db, 'job-board', asked)} />).slice(2),
    ...linesOf(<RotationPrint {...provenDocument(db, 'rotation-print', asked)} />).slice(3),
    ...linesOf(<GroupPrint {...provenDocument(db, 'group-print', asked)} />).slice(2),
  ]).toEqual([
    'LeaderAna · number 3 on the class list',
    'Week 3|Ana 3|',
    expect.stringMatching(/A number beside a name is the child’s place on the class list\.$/),
    ...['Group 1', 'Ana · number 1 on the class list', 'Benny'],
    ...['Group 2', 'Ana · number 3 on the class list'],
  ]);
});

it('hangs up a grouping, an emptied group included', () => {
  const { db, yearId, sectionId, studentIds, page } = wallOfClass();
  const [ana, benny] = studentIds;
  const groups = [[benny, ana], []];
  const { id: groupSetId } = createManualGroupSet(db, { yearId, sectionId, date: '2026-10-05', groups });
  insertRow(db, 'section_constraint', {
    ...{ section_id: sectionId, student_a: ana, student_b: benny, kind: 'keep-apart', note: 'Private' },
  });
  const lines = () => linesOf(<GroupPrint {...page('group-print', { groupSetId })} />);
  expect(lines()).toEqual([
    'Groups · 2026-10-05',
    expect.stringMatching(/^Room 12 · printed /),
    ...['Group 1', 'Ana', 'Benny', 'Group 2', '—'],
  ]);
  nameGroupSet(db, groupSetId, 'Book clubs');
  expect(lines()[0]).toBe('Book clubs');
  expect(() => page('group-print', { groupSetId: 'gone' })).toThrow('That grouping no longer exists.');
});
