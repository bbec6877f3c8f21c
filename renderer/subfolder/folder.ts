import type { Press } from '../common/press';

/** The class and day whose folder is shown, and the `press` that most parts of the screen share. */
export interface Folder {
  yearId: string;
  /** Undefined while the year has no class. */
  sectionId: string | undefined;
  /** The day that the packet is for. */
  date: string;
  press: Press;
  /** Saves what is typed into `RoomDetails`, so that a packet or kit says the same. Rejects if that fails. */
  saveDetails: () => Promise<void>;
}

export const NO_CLASS_FOR_PACKET = 'Choose a class above — a sub packet is built for one class.';
