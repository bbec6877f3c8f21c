import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { matrixRow } from '#shared/export/matrix';
import { PRESENTATION_SURFACE_IDS } from '#shared/live/kinds';
import { presentationSafe } from '#shared/live/surfaces';
import { newTimer } from '#shared/live/timer';
import { nowNextForDay } from '#shared/schedule/day';
import { exportAttendanceCsv } from '../main/attendance/export';
import { exportGradebookCsv } from '../main/gradebook/export';
import { provenDocuments, SECRET, writeSecrets } from '../main/print/testing/proof';
import { frameFor } from '../renderer/live/frames';
import { ask, openSample } from '.';
import { paperParams, TEMPLATES } from './testing/papers';

/** Checks what papers, CSV files and the projector show about the children of a class that has records of every kind. */

const { db, close } = openSample();
afterAll(close);

const listed = db
  .prepare('SELECT id FROM student WHERE active = 1 AND id IN (SELECT student_id FROM enrollment)')
  .pluck()
  .all() as string[];

/** Gives each child unique names, so that `childrenIn` can find them in any text. */
beforeAll(() => {
  db.exec(
    `UPDATE student SET first_name = 'First#' || rowid || '#', last_name = 'Last#' || rowid || '#',
                        preferred_name = 'GoesBy#' || rowid || '#', school_id = 'School#' || rowid || '#'`,
  );
  const { roundId = '' } = paperParams(db, '');
  for (const studentId of listed)
    ask('conference:save-prep', { roundId, studentId, includeSupportDetail: true });
});
const childrenIn = (text: string) => new Set([...text.matchAll(/#(\d+)#/g)].map(([, child]) => child));

it.each(TEMPLATES)('%s holds nothing that stays here, and no other child', (templateId) => {
  const requests = listed.map((studentId) => paperParams(db, studentId));
  const [first, second] = provenDocuments(db, templateId, requests.slice(0, 2)).map(contentOf);
  // Skips papers about a class, and incident records: these name all involved, and the teacher confirms that first.
  if (first === second || matrixRow(templateId)?.printConfirmation) return;
  for (const paper of provenDocuments(db, templateId, requests).map(contentOf))
    expect(childrenIn(paper).size, paper).toBe(1);
});

const contentOf = ({ payload, params }: { payload: object; params: object }) =>
  JSON.stringify({ payload, params });

describe('with every private text written over', () => {
  const { yearId = '', sectionId = '', gradingPeriodId = '', from = '', to = '' } = paperParams(db, '');
  beforeAll(() => writeSecrets(db));

  it('neither CSV file holds one', () => {
    const files = [
      exportAttendanceCsv(db, sectionId, yearId, { from, to }),
      exportGradebookCsv(db, sectionId, gradingPeriodId),
    ];
    for (const csv of files) {
      expect(childrenIn(csv).size).toBe(listed.length);
      expect(csv).not.toContain(SECRET);
    }
  });

  it('the wall shows the names that children go by, and nothing else about them', () => {
    const [today = '', time = ''] = ['2026-10-14', '10:20'];
    const [newest] = ask('groups:sets', { sectionId }).sets;
    const { board } = ask('live:board', { yearId, sectionId, date: today });
    const lesson = {
      className: 'Room 12',
      profile: 'numeric' as const,
      nowNext: nowNextForDay(ask('schedule:day', { yearId, date: today, sectionId }).day, time, sectionId),
      board,
      stations: ask('live:stations', { sectionId }).stations,
      groups: ask('groups:set', { groupSetId: newest?.id ?? '' }).set?.groups ?? [],
      arriving: false,
    };
    const timer = newTimer(300, 'Reading');
    const frames = PRESENTATION_SURFACE_IDS.flatMap((surface) => frameFor(surface, lesson, timer, 0) ?? []);
    for (const frame of frames) presentationSafe(frame.surface, frame, { strict: true });
    const wall = JSON.stringify(frames);
    expect(childrenIn(wall).size).toBeGreaterThan(20);
    expect(wall).not.toMatch(/First#|Last#|School#/);
    expect(wall).not.toContain(SECRET);
  });
});
