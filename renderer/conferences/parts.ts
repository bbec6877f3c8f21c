import type { FeatureParts } from '../frame/parts';
import { Conferences } from './conferences';

/** What the frame and a child's profile show of this feature. */
export const conferencesParts: FeatureParts = { screen: Conferences };
