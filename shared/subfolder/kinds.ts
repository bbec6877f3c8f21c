export const PROCEDURE_KINDS = [
  'arrival',
  'dismissal',
  'bathroom',
  'tech',
  'drills',
  'helpers',
  'other',
] as const;
export type ProcedureKind = (typeof PROCEDURE_KINDS)[number];

/** The pages of the packet in the order of the folder, each a document of its own, with the names she chooses them by. */
export const SUB_PACKET_PAGES = {
  'sub-packet-cover': 'Cover',
  'sub-packet-schedule': 'The day',
  'sub-packet-classlist': 'Class list',
  'seating-sub': 'Seating chart',
  'sub-packet-safety': 'Health & safety',
  'pullout-sub': 'Who’s out when',
  'sub-packet-procedures': 'How the room runs',
  'sub-packet-plan': 'Today’s plan',
  'sub-packet-jobs': 'Class jobs',
  'sub-packet-attendance-grid': 'Attendance grid',
  'sub-return-sheet': 'Return sheet',
} as const;
export type PacketPage = keyof typeof SUB_PACKET_PAGES;
export const PACKET_PAGES = Object.keys(SUB_PACKET_PAGES) as PacketPage[];

/** What the cover and the emergency kit say about the room, the same for all of her classes. */
export const ROOM_SETTINGS = ['roomNumber', 'rallyPoint', 'subKeyPhones', 'subCoverNotes'] as const;
export type RoomSetting = (typeof ROOM_SETTINGS)[number];

/** Whom a substitute can call. */
export interface KeyPhone {
  label: string;
  number: string;
}

/** What is stored for them, whatever it is. */
export const keyPhonesFrom = (stored: unknown): KeyPhone[] =>
  Array.isArray(stored) ? stored.filter((phone) => phone?.label && phone.number) : [];
