import type { ComponentType } from 'react';
import type { Reply } from '#shared/ipc/contract';
import { BehaviorTab } from '../../behavior/behavior-tab';
import { FamilyTab } from '../../family/family-tab';
import { FilesTab } from '../../files/files-tab';
import { AcademicsTab } from '../../gradebook/academics-tab';
import { SupportTab } from '../../support/support-tab';
import { Notes } from './notes';
import { Overview } from './overview';

/** The child whose profile is open, as every tab of it is given. */
export interface OpenProfile {
  profile: Reply<'student:get'>;
  yearId: string | undefined;
  /** The grading period for the child's grades. */
  periodId: string | undefined;
  /** After a change: says what was done, if anything, and reads the profile again. */
  onChanged: (done?: string) => Promise<void>;
}

export interface ProfileTab {
  key: 'overview' | 'academics' | 'behavior' | 'notes' | 'family' | 'support' | 'files';
  label: string;
  component: ComponentType<OpenProfile>;
}

/** In this order on the screen. */
export const PROFILE_TABS: ProfileTab[] = [
  { key: 'overview', label: 'Overview', component: Overview },
  { key: 'academics', label: 'Academics', component: AcademicsTab },
  { key: 'behavior', label: 'Behavior', component: BehaviorTab },
  { key: 'notes', label: 'Notes', component: Notes },
  { key: 'family', label: 'Family', component: FamilyTab },
  { key: 'support', label: 'Support', component: SupportTab },
  { key: 'files', label: 'Files', component: FilesTab },
];
