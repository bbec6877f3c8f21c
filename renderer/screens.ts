import {
  Armchair,
  Briefcase,
  CalendarCheck,
  CalendarDays,
  ClipboardPen,
  DoorOpen,
  FileText,
  FolderOpen,
  HardDrive,
  Hourglass,
  House,
  LifeBuoy,
  Lightbulb,
  ListChecks,
  type LucideIcon,
  MessagesSquare,
  NotebookPen,
  Paperclip,
  Presentation,
  School,
  Settings as SettingsIcon,
  Shapes,
  Table2,
  Users,
} from 'lucide-react';
import type { ComponentType } from 'react';
import { adminParts } from './admin/parts';
import { attendanceParts } from './attendance/parts';
import { Backups } from './backup/backups';
import { behaviorParts } from './behavior/parts';
import { conferencesParts } from './conferences/parts';
import { documentsParts } from './documents/parts';
import { familyParts } from './family/parts';
import { filesParts } from './files/parts';
import { formsParts } from './forms/parts';
import type { ScreenKey } from './frame/context';
import type { Panels } from './frame/parts';
import { GradebookScreen } from './gradebook/gradebook-screen';
import { groupsParts } from './groups/parts';
import { insightsParts } from './insights/parts';
import { liveParts } from './live/parts';
import { lostTimeParts } from './losttime/parts';
import { PullOuts } from './pullout/pull-outs';
import { Roster } from './roster/roster';
import { scheduleParts } from './schedule/parts';
import { seatingParts } from './seating/parts';
import { Settings } from './shell/settings';
import { SetupChecklist } from './shell/setup-checklist';
import { subfolderParts } from './subfolder/parts';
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

const ALL: (Omit<Screen, 'component'> & { component: ComponentType | undefined })[] = [
  { key: 'setup', label: 'Setting up', icon: ListChecks, group: 'start', component: SetupChecklist },
  { key: 'insights', label: 'Insights', icon: Lightbulb, group: 'start', component: insightsParts.screen },
  { key: 'roster', label: 'Roster', icon: Users, group: 'class', component: Roster },
  { key: 'gradebook', label: 'Gradebook', icon: Table2, group: 'class', component: GradebookScreen },
  {
    key: 'attendance',
    label: 'Attendance',
    icon: CalendarCheck,
    group: 'class',
    component: attendanceParts.screen,
  },
  { key: 'behavior', label: 'Behavior', icon: NotebookPen, group: 'class', component: behaviorParts.screen },
  { key: 'schedule', label: 'Schedule', icon: CalendarDays, group: 'room', component: scheduleParts.screen },
  { key: 'groups', label: 'Groups', icon: Shapes, group: 'room', component: groupsParts.screen },
  { key: 'seating', label: 'Seating', icon: Armchair, group: 'room', component: seatingParts.screen },
  { key: 'live', label: 'Live classroom', icon: Presentation, group: 'room', component: liveParts.screen },
  { key: 'family', label: 'Family', icon: House, group: 'home', component: familyParts.screen },
  { key: 'support', label: 'Support', icon: LifeBuoy, group: 'home', component: Support },
  { key: 'pullouts', label: 'Pull-outs', icon: DoorOpen, group: 'home', component: PullOuts },
  { key: 'documents', label: 'Documents', icon: FileText, group: 'paper', component: documentsParts.screen },
  {
    key: 'subfolder',
    label: 'Sub folder',
    icon: FolderOpen,
    group: 'paper',
    component: subfolderParts.screen,
  },
  { key: 'losttime', label: 'Lost time', icon: Hourglass, group: 'paper', component: lostTimeParts.screen },
  {
    key: 'conferences',
    label: 'Conferences',
    icon: MessagesSquare,
    group: 'paper',
    component: conferencesParts.screen,
  },
  { key: 'forms', label: 'Forms', icon: ClipboardPen, group: 'paper', component: formsParts.screen },
  { key: 'admin', label: 'Admin', icon: Briefcase, group: 'paper', component: adminParts.screen },
  { key: 'files', label: 'Files', icon: Paperclip, group: 'paper', component: filesParts.screen },
  { key: 'year', label: 'Year & classes', icon: School, group: 'program', component: YearSetup },
  { key: 'backup', label: 'Backups', icon: HardDrive, group: 'program', component: Backups },
  { key: 'settings', label: 'Settings', icon: SettingsIcon, group: 'program', component: Settings },
];

/** The screens that work, in the order of the sidebar. */
export const SCREENS: Screen[] = ALL.filter((screen): screen is Screen => screen.component !== undefined);

export const isBuilt = (key: ScreenKey): boolean => SCREENS.some((screen) => screen.key === key);

/** Each appears, with its button and its key, once its feature has it. */
export const PANELS: Panels = { ...behaviorParts.panels };
