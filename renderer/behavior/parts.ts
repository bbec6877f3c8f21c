import type { FeatureParts } from '../frame/parts';
import { BehaviorCapture } from './behavior-capture';
import { BehaviorPatterns } from './behavior-patterns';
import { BehaviorTab } from './behavior-tab';
import { QuickCapture } from './quick-capture';

/** What the frame and a child's profile show of this feature. */
export const behaviorParts: FeatureParts = {
  screen: BehaviorPatterns,
  profileTab: BehaviorTab,
  panels: { quickNote: QuickCapture, behaviorLogger: BehaviorCapture },
};
