import { randomUUID } from 'node:crypto';
import type { Form } from '#shared/forms/replies';
import type { Payload } from '#shared/ipc/contract';
import { nowIso } from '#shared/time';
import { type Owned, ownedBy, voidRow, withChanges } from '../db/rows';
import { type Db, inTransaction, sql } from '../db/sql';
import { assertYearOpen } from '../db/year';
import { FormsError } from './error';

/** Stores the forms: what was sent home, to which classes, and when it is due back. */

type Row = Omit<Form, 'needsSignature' | 'collectsMoney' | 'sectionIds'> &
  Record<'needsSignature' | 'collectsMoney', 0 | 1>;

/** Returns the forms that meet the condition and are not voided. */
function findForms(db: Db, condition: string, ...values: string[]): Form[] {
  const rows = sql<Row>(
    db,
    `SELECT id, year_id AS yearId, title, sent_date AS sentDate, due_date AS dueDate,
            needs_signature AS needsSignature, collects_money AS collectsMoney, amount_cents AS amountCents, note
     FROM form WHERE voided_at IS NULL AND ${condition}`,
  ).all(...values);
  const classes = sql<Owned<{ id: string }>>(
    db,
    `SELECT form_id AS owner, section_id AS id FROM form_section
     WHERE form_id IN (SELECT value FROM json_each(?)) ORDER BY section_id`,
  ).all(JSON.stringify(rows.map(({ id }) => id)));
  return rows.map((row) => ({
    ...row,
    needsSignature: row.needsSignature === 1,
    collectsMoney: row.collectsMoney === 1,
    sectionIds: ownedBy(classes, row.id).map(({ id }) => id),
  }));
}

export const formsOfYear = (db: Db, yearId: string): Form[] => findForms(db, 'year_id = ?', yearId);

export const readForm = (db: Db, formId: string): Form | undefined => findForms(db, 'id = ?', formId)[0];

export function requireForm(db: Db, formId: string): Form {
  const form = readForm(db, formId);
  if (!form) throw new FormsError('That form no longer exists.');
  return form;
}

/** The fields that are checked before a form is stored. In a correction, unchanged fields come from the stored form. */
type Facts = Pick<Form, 'title' | 'sentDate' | 'dueDate'>;

function assertSound({ title, sentDate, dueDate }: Facts): void {
  if (!title) throw new FormsError('A form needs a title.');
  if (dueDate < sentDate) throw new FormsError('A form cannot be due before it goes home.');
}

export function createForm(db: Db, draft: Payload<'forms:create'>): Form {
  const { yearId, sentDate, dueDate, needsSignature = false, collectsMoney = false } = draft;
  assertYearOpen(db, yearId);
  const facts = { title: draft.title.trim(), sentDate, dueDate };
  assertSound(facts);
  const sectionIds = new Set(draft.sectionIds);
  if (sectionIds.size === 0) throw new FormsError('A form has to go to at least one class.');
  const given = draft.amountCents ?? null;
  if (!collectsMoney && given !== null)
    throw new FormsError('An amount belongs to a form that collects money.');
  if (given !== null && given < 0) throw new FormsError('A form that collects money needs an amount.');

  const [id, now] = [randomUUID(), nowIso()];
  return inTransaction(db, () => {
    sql(
      db,
      `INSERT INTO form (id, year_id, title, sent_date, due_date, needs_signature, collects_money, amount_cents,
                         note, created_at, updated_at)
       VALUES (:id, :yearId, :title, :sentDate, :dueDate, :needsSignature, :collectsMoney, :amountCents,
               :note, :now, :now)`,
    ).run({
      ...{ id, yearId, now, ...facts },
      needsSignature: Number(needsSignature),
      collectsMoney: Number(collectsMoney),
      amountCents: collectsMoney ? (given ?? 0) : null,
      note: draft.note?.trim() || null,
    });
    for (const sectionId of sectionIds)
      sql(db, 'INSERT INTO form_section (id, form_id, section_id, created_at) VALUES (?, ?, ?, ?)').run(
        ...[randomUUID(), id, sectionId, now],
      );
    return requireForm(db, id);
  });
}

/** Cannot change the classes that the form went to. */
export function updateForm(db: Db, { formId, ...changes }: Payload<'forms:update'>): Form {
  const stored = requireForm(db, formId);
  const { title, sentDate, dueDate, needsSignature, collectsMoney, note } = withChanges(stored, changes);
  const facts = { title: title.trim(), sentDate, dueDate };
  assertSound(facts);
  sql(
    db,
    `UPDATE form SET title = :title, sent_date = :sentDate, due_date = :dueDate, needs_signature = :needsSignature,
                     collects_money = :collectsMoney, amount_cents = :amountCents, note = :note, updated_at = :now
     WHERE id = :formId`,
  ).run({
    ...{ formId, now: nowIso(), ...facts },
    needsSignature: Number(needsSignature),
    collectsMoney: Number(collectsMoney),
    amountCents: collectsMoney ? (changes.amountCents ?? stored.amountCents ?? 0) : null,
    note: note?.trim() || null,
  });
  return requireForm(db, formId);
}

export function voidForm(db: Db, formId: string, reason: string): void {
  requireForm(db, formId);
  if (!reason.trim()) throw new FormsError('Voiding a form needs a reason.');
  voidRow(db, 'form', formId, reason);
}
