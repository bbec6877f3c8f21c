import { randomUUID } from 'node:crypto';
import type { PeerRosterEntry } from '#shared/behavior/peer-refs';
import type { NoteKind, StudentNote } from '#shared/roster/replies';
import { nowIso, todayIso } from '#shared/time';
import { type Db, inTransaction, sql } from '../db/sql';
import { assertYearOpen } from '../db/year';
import { aliasSetFor, resolveCanonical } from './aliases';
import { RosterError } from './error';

const NOTE_COLUMNS = 'id, student_id, year_id, kind, body, noted_on, has_unresolved_mention';

interface NewNote {
  studentId: string;
  yearId: string;
  body: string;
  kind?: NoteKind;
  notedOn?: string;
  hasUnresolvedMention: boolean;
}

export function addNote(db: Db, note: NewNote): StudentNote {
  const body = requireText(note.body);
  assertYearOpen(db, note.yearId);
  return sql<StudentNote>(
    db,
    `INSERT INTO student_note (id, student_id, year_id, kind, body, noted_on, has_unresolved_mention, created_at, updated_at)
     VALUES (:id, :studentId, :yearId, :kind, :body, :notedOn, :unresolved, :now, :now)
     RETURNING ${NOTE_COLUMNS}`,
  ).get({
    id: randomUUID(),
    studentId: resolveCanonical(db, note.studentId),
    yearId: note.yearId,
    kind: note.kind || 'observation',
    body,
    notedOn: note.notedOn || todayIso(),
    unresolved: Number(note.hasUnresolvedMention),
    now: nowIso(),
  }) as StudentNote;
}

/** Keeps the old text in `student_note_edit`. */
export function editNote(
  db: Db,
  noteId: string,
  newBody: string,
  hasUnresolvedMention: boolean,
): StudentNote {
  const body = requireText(newBody);
  return inTransaction(db, () => {
    const now = nowIso();
    const kept = sql(
      db,
      `INSERT INTO student_note_edit (id, note_id, previous_body, edited_at)
       SELECT :id, id, body, :now FROM student_note WHERE id = :noteId`,
    ).run({ id: randomUUID(), noteId, now });
    if (kept.changes === 0) throw new RosterError('That note no longer exists.');
    return sql<StudentNote>(
      db,
      `UPDATE student_note SET body = :body, has_unresolved_mention = :unresolved, updated_at = :now
       WHERE id = :noteId RETURNING ${NOTE_COLUMNS}`,
    ).get({ noteId, body, unresolved: Number(hasUnresolvedMention), now }) as StudentNote;
  });
}

function requireText(body: string): string {
  if (!body.trim()) throw new RosterError('A note needs some text.');
  return body.trim();
}

export function noteEditHistory(db: Db, noteId: string): { previous_body: string; edited_at: string }[] {
  return sql<{ previous_body: string; edited_at: string }>(
    db,
    `SELECT previous_body, edited_at FROM student_note_edit
     WHERE note_id = ? ORDER BY edited_at DESC, rowid DESC`,
  ).all(noteId);
}

/** If `yearId` is absent, returns the notes of all years. */
export function listNotes(db: Db, studentId: string, yearId?: string): StudentNote[] {
  return sql<StudentNote>(
    db,
    `SELECT ${NOTE_COLUMNS} FROM student_note
     WHERE student_id IN (SELECT value FROM json_each(:ids)) AND voided_at IS NULL
       AND (:yearId IS NULL OR year_id = :yearId)
     ORDER BY noted_on DESC, created_at DESC, rowid DESC`,
  ).all({ ids: JSON.stringify(aliasSetFor(db, studentId)), yearId: yearId || null });
}

/** The notes that may appear in a document. */
export function exportableNotes(db: Db, studentId: string, yearId?: string): StudentNote[] {
  return listNotes(db, studentId, yearId).filter(
    (note) => note.kind === 'observation' && note.has_unresolved_mention === 0,
  );
}

/** Returns all children that a note can mention: those who are on the roster today, in any class. */
export function rosterForMentions(db: Db): PeerRosterEntry[] {
  return sql<PeerRosterEntry>(
    db,
    `SELECT id AS studentId, coalesce(preferred_name, first_name) AS goesBy,
            first_name AS legalFirst, last_name AS legalLast
     FROM student WHERE voided_at IS NULL AND active = 1`,
  ).all();
}
