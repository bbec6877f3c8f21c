import type { FeatureParts } from '../frame/parts';
import { SubFolder } from './sub-folder';

/** What the frame and a child's profile show of this feature. */
export const subfolderParts: FeatureParts = { screen: SubFolder };
