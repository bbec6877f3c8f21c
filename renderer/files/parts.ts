import type { FeatureParts } from '../frame/parts';
import { Files } from './files-screen';
import { FilesTab } from './files-tab';

/** What the frame and a child's profile show of this feature. */
export const filesParts: FeatureParts = { screen: Files, profileTab: FilesTab };
