import type { ComponentType } from 'react';
import { BehaviorTab } from '../../behavior';
import type { ProfileTabProps } from '../../common/profile-tab-props';
import { FamilyTab } from '../../family';
import { FilesTab } from '../../files';
import { AcademicsTab } from '../../gradebook';
import { SupportTab } from '../../support';
import { Notes } from './notes';
import { Overview } from './overview';

export interface ProfileTab {
  key: 'overview' | 'academics' | 'behavior' | 'notes' | 'family' | 'support' | 'files';
  label: string;
  component: ComponentType<ProfileTabProps>;
}

/** The screen shows the tabs in this order. */
export const PROFILE_TABS: ProfileTab[] = [
  { key: 'overview', label: 'Overview', component: Overview },
  { key: 'academics', label: 'Academics', component: AcademicsTab },
  { key: 'behavior', label: 'Behavior', component: BehaviorTab },
  { key: 'notes', label: 'Notes', component: Notes },
  { key: 'family', label: 'Family', component: FamilyTab },
  { key: 'support', label: 'Support', component: SupportTab },
  { key: 'files', label: 'Files', component: FilesTab },
];
