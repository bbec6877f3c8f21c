import {
  DoorOpen,
  HardDrive,
  LifeBuoy,
  ListChecks,
  type LucideIcon,
  School,
  Settings as SettingsIcon,
  Table2,
  Users,
} from 'lucide-react';
import type { ComponentType } from 'react';
import { Backups } from './backup/backups';
import type { ScreenKey } from './frame/context';
import { GradebookScreen } from './gradebook/gradebook-screen';
import { PullOuts } from './pullout/pull-outs';
import { Roster } from './roster/roster';
import { Settings } from './shell/settings';
import { SetupChecklist } from './shell/setup-checklist';
import { Support } from './support/support';
import { YearSetup } from './year/year-setup';

export interface Screen {
  key: ScreenKey;
  label: string;
  icon: LucideIcon;
  /** Screens of one group stand together in the sidebar. */
  group: 'start' | 'class' | 'room' | 'home' | 'paper' | 'program';
  component: ComponentType;
}

/** The screens that work, in the order of the sidebar. A new feature adds its line. */
export const SCREENS: Screen[] = [
  { key: 'setup', label: 'Setting up', icon: ListChecks, group: 'start', component: SetupChecklist },
  { key: 'roster', label: 'Roster', icon: Users, group: 'class', component: Roster },
  { key: 'gradebook', label: 'Gradebook', icon: Table2, group: 'class', component: GradebookScreen },
  { key: 'support', label: 'Support', icon: LifeBuoy, group: 'home', component: Support },
  { key: 'pullouts', label: 'Pull-outs', icon: DoorOpen, group: 'home', component: PullOuts },
  { key: 'year', label: 'Year & classes', icon: School, group: 'program', component: YearSetup },
  { key: 'backup', label: 'Backups', icon: HardDrive, group: 'program', component: Backups },
  { key: 'settings', label: 'Settings', icon: SettingsIcon, group: 'program', component: Settings },
];

export const isBuilt = (key: ScreenKey): boolean => SCREENS.some((screen) => screen.key === key);

/** Panels that open over any screen. Each appears, with its button and its key, once it is put here. */
export const PANELS: {
  quickNote?: ComponentType<{
    yearId: string | null;
    onClose: () => void;
    /** Closes the note and opens the behavior logger, for the student chosen in the note. */
    onLogBehavior: (studentId?: string) => void;
  }>;
  behaviorLogger?: ComponentType<{ yearId: string | null; studentId?: string; onClose: () => void }>;
} = {};
