import type { HealthFlagType } from '../roster/kinds';
import type { HealthSeverity } from '../roster/replies';
import type { ContactMethod, ContactTone } from './kinds';
import type { AdultRecord, MedicalContact, PickupStatus, ResolvedDismissal } from './replies';

/** What one contact was about this child. */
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

/** What the office needs of one child, on one date. No note and no reason of the teacher's is among it. */
export interface EmergencyBlock {
  id: string;
  goesBy: string;
  fullName: string;
  /** A `data:` address. */
  photo: string | null;
  dateOfBirth: string | null;
  guardians: PrintedGuardian[];
  /** So many of them, the last ones, must not collect the child. */
  barredGuardians: number;
  /** Those who must not collect the child come first. */
  pickup: PrintedPickup[];
  custodyFlag: boolean;
  medical: Pick<MedicalContact, 'kind' | 'name' | 'phone' | 'policyNumber'>[];
  dismissal: Omit<ResolvedDismissal, 'date' | 'note'> & { text: string };
  health: { type: HealthFlagType; severity: HealthSeverity; description: string; action: string | null }[];
}

/** This field of every block, in the order of the blocks. */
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

/** One child's sheet and the roster of a class are the same page with one block or many. */
export interface FamilyDocuments {
  'emergency-sheet': EmergencyPage;
  'emergency-roster': EmergencyPage;
}
