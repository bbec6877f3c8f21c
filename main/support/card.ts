import type { AdultRecord } from '#shared/family/replies';
import type { DocumentData } from '#shared/print/templates';
import { goesBy } from '#shared/roster/names';
import type { SupportCard, SupportContacts } from '#shared/support/print';
import type { SupportDesignation } from '#shared/support/replies';
import { describeDesignation, effectiveAccommodations } from '#shared/support/rules';
import { todayIso } from '#shared/time';
import type { BlobStore } from '../blobs/store';
import type { Db } from '../db/sql';
import { activeYear, sectionName } from '../db/year';
import { adultsOf, barredIn, pickupsForDocuments } from '../family';
import { classRoll, healthFlagsOf, legalNamesInYear, studentNames, studentPhotos } from '../roster';
import { accommodationsOf } from './accommodations';
import { designationsOf } from './designations';
import { SupportError } from './error';
import { serviceMinutesOf } from './service-minutes';

export const BINDER_HANDLING =
  'Secured binder. This card carries support-plan detail: keep it in the locked binder, never on a desk, a wall, or a lanyard.';

type Cards = DocumentData<'support-card'>;

interface CardOptions {
  /** The card shows the accommodations in force on this date. If absent, today. */
  asOf?: string;
  /** Only adds the name of the class at the top of the card. */
  sectionId?: string;
  /** If absent, the cards have no photos. */
  blobs?: BlobStore;
}

export function supportCardData(db: Db, studentId: string, options: CardOptions = {}): Cards {
  return cardsData(db, [studentId], options);
}

/** Makes a card for each child of the class who has a designation. */
export function supportBinderData(
  db: Db,
  sectionId: string,
  options: Omit<CardOptions, 'sectionId'> = {},
): Cards {
  const roll = classRoll(db, sectionId).map(({ id }) => id);
  const designationsFor = designationsOf(db, roll);
  return cardsData(
    db,
    roll.filter((id) => designationsFor(id).length > 0),
    { ...options, sectionId },
  );
}

function cardsData(db: Db, studentIds: string[], options: CardOptions): Cards {
  const generatedOn = todayIso();
  const { asOf = generatedOn, sectionId = '', blobs } = options;
  return {
    payload: byGroup(cardsFor(db, studentIds, asOf, blobs)),
    params: { sectionName: sectionName(db, sectionId), generatedOn, asOf, handling: BINDER_HANDLING },
  };
}

function cardsFor(db: Db, studentIds: string[], asOf: string, blobs: BlobStore | undefined): SupportCard[] {
  const students = studentNames(db, studentIds);
  // Names must be unique in the whole year, not only in this set: the other Emma may have no card.
  const nameOf = legalNamesInYear(db, activeYear(db)?.id ?? '', studentIds);
  const photos = studentPhotos(db, studentIds, blobs);
  const designationsFor = designationsOf(db, studentIds);
  const accommodationsFor = accommodationsOf(db, studentIds);
  const servicesFor = serviceMinutesOf(db, studentIds);
  const adultsFor = adultsOf(db, studentIds);
  const pickupFor = pickupsForDocuments(db, studentIds, asOf);
  const healthFor = healthFlagsOf(db, studentIds);

  return studentIds.map((id) => {
    const student = students.get(id);
    if (!student) throw new SupportError('That student no longer exists.');
    const designations = designationsFor(id);
    const barred = barredIn(pickupFor(id));
    return {
      id,
      goesBy: goesBy(student),
      fullName: nameOf(id),
      photo: photos.get(id) ?? null,
      designations: designations.map(describeDesignation),
      accommodations: effectiveAccommodations(accommodationsFor(id), asOf).map(
        ({ category, detail, from, until }) => ({ category, detail, from, until }),
      ),
      services: servicesFor(id).map(({ label, minutesPerWeek }) => ({ label, minutesPerWeek })),
      // Leaves out adults who must not pick up the child, so that nobody calls them from this card.
      contacts: contactsFor(
        designations,
        adultsFor(id).filter((adult) => !barred.has(adult.id)),
      ),
      reviewDates: designations
        .filter(({ reviewDate, renewalDate }) => reviewDate || renewalDate)
        .map((each) => ({
          designation: describeDesignation(each),
          review: each.reviewDate,
          renewal: each.renewalDate,
        })),
      health: healthFor(id).map(({ flag_type: type, severity, description, action }) => ({
        type,
        severity,
        description,
        action,
      })),
    };
  });
}

function contactsFor(designations: SupportDesignation[], adults: AdultRecord[]): SupportContacts {
  const named = (role: 'caseManager' | 'provider') => [
    ...new Set(designations.flatMap((designation) => designation[role] || [])),
  ];
  const guardian = adults.find(({ kind }) => kind === 'guardian');
  return {
    caseManagers: named('caseManager'),
    providers: named('provider'),
    primaryGuardian: guardian ? { name: guardian.name, phone: guardian.phones[0]?.number ?? null } : null,
  };
}

function byGroup(cards: SupportCard[]): Cards['payload'] {
  return {
    'ID-GN': cards.map(({ id, goesBy }) => ({ id, goesBy })),
    'ID-LN': cards.map(({ id, fullName }) => ({ id, fullName })),
    'ID-P': cards.map(({ id, photo }) => ({ id, photo })),
    'SUP-L': cards.map(({ id, designations }) => ({ id, designations })),
    'SUP-D': cards.map(({ id, accommodations, services }) => ({ id, accommodations, services })),
    'SUP-CON': cards.map(({ id, contacts }) => ({ id, contacts })),
    RDT: cards.map(({ id, reviewDates }) => ({ id, reviewDates })),
    'HLT-F': cards.map(({ id, health }) => ({ id, health })),
  };
}
