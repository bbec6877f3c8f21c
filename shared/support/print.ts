import type { HealthFlagType } from '../roster/kinds';
import type { HealthSeverity } from '../roster/replies';
import type { Accommodation, ServiceMinutes } from './replies';

/** The card shows these contacts and nothing more: no e-mail, no second guardian, no relationship. */
export interface SupportContacts {
  caseManagers: string[];
  providers: string[];
  primaryGuardian: { name: string; phone: string | null } | null;
}

export interface SupportCard {
  id: string;
  goesBy: string;
  fullName: string;
  /** A `data:` URL. */
  photo: string | null;
  designations: string[];
  accommodations: Pick<Accommodation, 'category' | 'detail' | 'from' | 'until'>[];
  services: Pick<ServiceMinutes, 'label' | 'minutesPerWeek'>[];
  contacts: SupportContacts;
  reviewDates: { designation: string; review: string | null; renewal: string | null }[];
  health: { type: HealthFlagType; severity: HealthSeverity; description: string; action: string | null }[];
}

/** One entry per card, in the order of the cards, with only these fields. */
type OfEachCard<Fields extends keyof SupportCard> = Pick<SupportCard, 'id' | Fields>[];

/** The card of one child and the binder set of a class use the same document. */
export interface SupportDocuments {
  'support-card': {
    payload: {
      'ID-GN': OfEachCard<'goesBy'>;
      'ID-LN': OfEachCard<'fullName'>;
      'ID-P': OfEachCard<'photo'>;
      'SUP-L': OfEachCard<'designations'>;
      'SUP-D': OfEachCard<'accommodations' | 'services'>;
      'SUP-CON': OfEachCard<'contacts'>;
      RDT: OfEachCard<'reviewDates'>;
      'HLT-F': OfEachCard<'health'>;
    };
    params: { sectionName: string; generatedOn: string; asOf: string; handling: string };
  };
}
