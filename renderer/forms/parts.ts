import type { FeatureParts } from '../frame/parts';
import { Forms } from './forms';
import { FormsStrip } from './forms-strip';

/** What the frame and a child's profile show of this feature. What is not here does not show yet. */
export const formsParts: FeatureParts = { screen: Forms, profileStrip: FormsStrip };
