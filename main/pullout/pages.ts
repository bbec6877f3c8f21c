import type { DocumentData } from '#shared/print/templates';
import { SERVICE_LABELS } from '#shared/pullout/kinds';
import { listNumbers } from '#shared/roster/list-number';
import { goesBy } from '#shared/roster/names';
import { byLocale, byText } from '#shared/text/order';
import { todayIso } from '#shared/time';
import type { Db } from '../db/sql';
import { sectionName } from '../db/year';
import { classListOn } from '../roster';
import { occurrencesIn } from './schedules';

/**
 * Builds the two printed pages of a day. Each has its own function, so that no option can show a child's therapy to a
 * substitute.
 */

interface PageOptions {
  /** If absent, today. */
  date?: string;
  sectionId?: string;
}

export function pulloutTeacherData(
  db: Db,
  yearId: string,
  options: PageOptions = {},
): DocumentData<'pullout-teacher'> {
  const { names, sessions, params } = dayOfClass(db, yearId, options);
  const SVC = sessions.map(({ name, kind, provider, location, start, end, movedFrom }) => ({
    service: name,
    kind: SERVICE_LABELS[kind],
    provider,
    location,
    leaves: start,
    returns: end,
    movedFrom: movedFrom?.date ?? null,
  }));
  return { payload: { 'ID-GN': names, SVC }, params };
}

export function pulloutSubData(
  db: Db,
  yearId: string,
  options: PageOptions = {},
): DocumentData<'pullout-sub'> {
  const { names, sessions, params } = dayOfClass(db, yearId, options);
  const times = sessions.map(({ start, end, location }) => ({ leaves: start, returns: end, room: location }));
  return { payload: { 'ID-GN': names, 'SVC-T': times }, params };
}

/** Returns one row per session and child, for the children who are in the class on `date`. */
function dayOfClass(db: Db, yearId: string, { date = todayIso(), sectionId = '' }: PageOptions) {
  const roster = classListOn(db, sectionId, date);
  const numbers = listNumbers(roster.map(goesBy));
  const children = roster.map((child, place) => ({
    id: child.id,
    name: goesBy(child),
    listNumber: numbers[place] ?? null,
  }));
  const rows = occurrencesIn(db, yearId, date, date)
    .flatMap((session) =>
      children.filter(({ id }) => session.studentIds.includes(id)).map((child) => ({ session, ...child })),
    )
    .sort((a, b) => byText(a.session.start, b.session.start) || byLocale(a.name, b.name));
  return {
    names: rows.map(({ name, listNumber }) => ({ goesBy: name, listNumber })),
    sessions: rows.map(({ session }) => session),
    params: { sectionName: sectionName(db, sectionId), date, generatedOn: todayIso() },
  };
}
