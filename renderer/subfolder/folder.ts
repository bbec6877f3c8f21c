import type { Press } from '../common/press';

/** Which folder the parts of the screen are about. */
export interface Folder {
  yearId: string;
  /** Undefined while the year has no class. */
  sectionId: string | undefined;
  /** The day that the packet is for. */
  date: string;
  press: Press;
}

export const NO_CLASS_FOR_PACKET = 'Choose a class above — a sub packet is built for one class.';
