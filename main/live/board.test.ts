/*
 * Tests rotation boards and stations against a database made anew for each test. The board tests
 * call the functions directly, while the station test reads through the channel handler, which
 * takes its database from shared state. Together they cover repeated reads, changes, refusals, and
 * what a closed year still allows.
 */
import { beforeEach, expect, it } from 'vitest';
import { classroom, insertRow, testDatabase } from '../db/testing';
import { closeYear } from '../db/year';
import { createManualGroupSet } from '../groups/sets';
import { state } from '../state';
import { boardFor, configureBoard, readBoard, rotate } from './board';
import { liveChannels } from './channels';
import { createStation, listStations, updateStation } from './stations';

let db: ReturnType<typeof testDatabase>;
let room: ReturnType<typeof classroom>;
beforeEach(() => {
  db = testDatabase();
  room = classroom(db);
});

const date = '2026-10-06';
/**
 * The first call in a test creates the board, and later calls find the same row again.
 */
const today = () => boardFor(db, { ...room, date });

it('a day has one board, whose groups move on and back', () => {
  const board = today();
  expect(board).toMatchObject({ boardDate: date, groupSetId: null, minutes: 10, position: 0 });
  expect(today()).toEqual(board);
  expect(boardFor(db, { ...room, date: '2026-10-07' }).id).not.toBe(board.id);

  const { id: groupSetId } = createManualGroupSet(db, { ...room, groups: [room.studentIds] });
  configureBoard(db, board.id, { groupSetId, minutes: 7 });
  // The calls run from left to right, each from the position the last one stored: 0 to 1 by the
  // default step, then 1 + 2 = 3. Going back 5 from 3 ends at 0, not at -2.
  expect([rotate(db, board.id), rotate(db, board.id, 2), rotate(db, board.id, -5)]).toMatchObject([
    { position: 1 },
    { position: 3 },
    { position: 0, groupSetId, minutes: 7 },
  ]);
  expect(() => configureBoard(db, board.id, { minutes: 181 })).toThrow(
    'A rotation runs between one and 180 minutes.',
  );
  expect(() => rotate(db, 'none')).toThrow('That rotation board no longer exists.');

  // The board must outlive its grouping: it loses the reference but keeps its minutes.
  db.prepare('DELETE FROM group_set').run();
  expect(readBoard(db, board.id)).toMatchObject({ groupSetId: null, minutes: 7 });
  const row = { year_id: room.yearId, section_id: room.sectionId, board_date: date };
  const created_at = db.prepare('SELECT created_at FROM rotation_board').pluck().get() as string;
  // The new row takes over a stored creation time, so the time alone cannot decide which board is
  // the newest.
  const newest = insertRow(db, 'rotation_board', { ...row, created_at });
  expect(today().id, 'of two from one second the later').toBe(newest);
});

it('a closed year shows its boards, and gets no new ones', () => {
  const board = today();
  closeYear(db, room.yearId);
  expect(today()).toEqual(board);
  expect(() => boardFor(db, { ...room, date: '2026-10-07' })).toThrow('is closed');
  expect(() => rotate(db, board.id)).toThrow('is closed');
});

it('a class gets its stations once, and keeps those it switched off', () => {
  // The handler gets no database argument, so the shared state must hold the test database before
  // the first read.
  state.db = db;
  const { sectionId } = room;
  const read = () => liveChannels['live:stations']({ sectionId }).stations.map(({ name }) => name);
  expect(read()).toEqual(['Teacher table', 'Independent work', 'Partner work', 'Technology']);
  const [first, second] = listStations(db, sectionId);
  // With all stations off, the next read must stay empty and not bring the defaults back.
  for (const { id } of listStations(db, sectionId)) updateStation(db, id, { active: false });
  expect(read()).toEqual([]);

  // The name is stored without its outer spaces.
  updateStation(db, first?.id ?? '', { name: ' Library ', active: true });
  createStation(db, sectionId, 'Rug');
  expect(read()).toEqual(['Library', 'Rug']);
  const rename = (name: string) => () => updateStation(db, second?.id ?? '', { name });
  expect(rename('  ')).toThrow('A station needs a name.');
  expect(rename('Library')).toThrow('This class already has a station called “Library”.');
  expect(() => updateStation(db, 'none', {})).toThrow('That station no longer exists.');
});
