import type { HealthFlagType } from '../roster/kinds';
import type { HealthSeverity } from '../roster/replies';
import type { ContactMethod, ContactTone } from './kinds';
import type { AdultRecord, MedicalContact, PickupStatus, ResolvedDismissal } from './replies';

/** A contact with the family, with only what was said about this child. */
export interface RecentContact {
  date: string;
  method: ContactMethod;
  direction: 'out' | 'in';
  tone: ContactTone;
  summary: string;
}

type PrintedPhone = Pick<AdultRecord['phones'][number], 'label' | 'number'>;

export interface PrintedGuardian
  extends Pick<
    AdultRecord,
    'name' | 'relationship' | 'email' | 'preferredLanguage' | 'priority' | 'livesWith'
  > {
  phones: PrintedPhone[];
}

export interface PrintedPickup extends Pick<AdultRecord, 'name' | 'relationship'> {
  phones: PrintedPhone[];
  status: PickupStatus;
}

/** What the office needs to know about one child on one date. Contains none of the teacher's notes and reasons. */
export interface EmergencyBlock {
  id: string;
  goesBy: string;
  fullName: string;
  /** A `data:` URL. */
  photo: string | null;
  dateOfBirth: string | null;
  guardians: PrintedGuardian[];
  /** How many `guardians` must not collect the child. They are the last ones of the list. */
  barredGuardians: number;
  /** Adults who must not collect the child come first. */
  pickup: PrintedPickup[];
  custodyFlag: boolean;
  medical: Pick<MedicalContact, 'kind' | 'name' | 'phone' | 'policyNumber'>[];
  dismissal: Omit<ResolvedDismissal, 'date' | 'note'> & { text: string };
  health: { type: HealthFlagType; severity: HealthSeverity; description: string; action: string | null }[];
}

/** One field of every child's `EmergencyBlock`, in the order of the blocks. */
type OfEachBlock<Field extends keyof EmergencyBlock> = Pick<EmergencyBlock, 'id' | Field>[];

interface EmergencyPage {
  payload: {
    'ID-GN': OfEachBlock<'goesBy'>;
    'ID-LN': OfEachBlock<'fullName'>;
    'ID-P': OfEachBlock<'photo'>;
    'ID-BF': OfEachBlock<'dateOfBirth'>;
    'FAM-C': OfEachBlock<'guardians'>;
    'FAM-PD': OfEachBlock<'pickup' | 'barredGuardians'>;
    'FAM-X': OfEachBlock<'custodyFlag'>;
    'FAM-M': OfEachBlock<'medical'>;
    DIS: OfEachBlock<'dismissal'>;
    'HLT-F': OfEachBlock<'health'>;
  };
  params: { sectionName: string; generatedOn: string; asOf: string };
}

/** Both documents have the same page. The sheet has one child on it, the roster all children of a class. */
export interface FamilyDocuments {
  'emergency-sheet': EmergencyPage;
  'emergency-roster': EmergencyPage;
}
