import type { HealthFlagType } from '../roster/kinds';
import type { HealthSeverity } from '../roster/replies';
import type { Accommodation, ServiceMinutes } from './replies';

/** These three and nothing more: no e-mail, no second guardian, no relationship. */
export interface SupportContacts {
  caseManagers: string[];
  providers: string[];
  primaryGuardian: { name: string; phone: string | null } | null;
}

export interface SupportCard {
  id: string;
  goesBy: string;
  fullName: string;
  /** A `data:` address. */
  photo: string | null;
  designations: string[];
  accommodations: Pick<Accommodation, 'category' | 'detail' | 'from' | 'until'>[];
  services: Pick<ServiceMinutes, 'label' | 'minutesPerWeek'>[];
  contacts: SupportContacts;
  reviewDates: { designation: string; review: string | null; renewal: string | null }[];
  health: { type: HealthFlagType; severity: HealthSeverity; description: string; action: string | null }[];
}

/** These fields of every card, in the order of the cards. */
type OfEachCard<Fields extends keyof SupportCard> = Pick<SupportCard, 'id' | Fields>[];

/** One child's card and the binder set of a class are the same document. */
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
