export interface GroupsRosterEntry {
  id: string;
  goesBy: string;
  fullName: string;
  /** Unless marked absent: groups are made before the register is taken. */
  present: boolean;
  coldCallFree: boolean;
}

export interface GroupsReplies {
  'groups:roster': { students: GroupsRosterEntry[] };
}
