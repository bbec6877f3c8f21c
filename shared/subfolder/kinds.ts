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

/**
 * The pages of the packet, in the order in which they lie in the folder. Each is a document of its own: the key is its
 * template id, the value is the name that the teacher sees.
 */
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

/** These settings describe the room on the packet's cover and on the emergency kit. They are the same for all classes. */
export const ROOM_SETTINGS = ['roomNumber', 'rallyPoint', 'subKeyPhones', 'subCoverNotes'] as const;
export type RoomSetting = (typeof ROOM_SETTINGS)[number];

/** A phone number that the substitute can call. `label` says whose it is. The teacher may have typed only one of them. */
export interface KeyPhone {
  label: string;
  number: string;
}

/** Reads the setting `subKeyPhones`. Entries of another shape are left out, and a value that is no list counts as empty. */
export const keyPhonesFrom = (stored: unknown): KeyPhone[] =>
  Array.isArray(stored)
    ? stored.filter((phone) => typeof phone?.label === 'string' && typeof phone.number === 'string')
    : [];
