import type { FeatureParts } from '../frame/parts';
import { FamilyContact } from './family-contact';
import { FamilyTab } from './family-tab';

/** What the frame and a child's profile show of this feature. */
export const familyParts: FeatureParts = { screen: FamilyContact, profileTab: FamilyTab };
