import type { FeatureParts } from '../frame/parts';
import { Attendance } from './attendance';

/** What the frame and a child's profile show of this feature. What is not here does not show yet. */
export const attendanceParts: FeatureParts = { screen: Attendance };
