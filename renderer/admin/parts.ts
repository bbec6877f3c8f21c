import type { FeatureParts } from '../frame/parts';
import { Admin } from './admin-screen';

/** What the frame and a child's profile show of this feature. What is not here does not show yet. */
export const adminParts: FeatureParts = { screen: Admin };
