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

/** Still to come. A channel that answers moves from here into the replies; the compiler keeps the two apart. */
export type GroupsToCome =
  | 'groups:constraints'
  | 'groups:add-constraint'
  | 'groups:remove-constraint'
  | 'groups:level-tags'
  | 'groups:set-level-tag'
  | 'groups:tagged-subjects'
  | 'groups:generate'
  | 'groups:sets'
  | 'groups:set'
  | 'groups:adjust'
  | 'groups:name'
  | 'picker:start'
  | 'picker:draw'
  | 'picker:record'
  | 'picker:session'
  | 'picker:sessions'
  | 'cold-call:list'
  | 'cold-call:add'
  | 'cold-call:update'
  | 'cold-call:remove'
  | 'jobs:list'
  | 'jobs:seed'
  | 'jobs:create'
  | 'jobs:update'
  | 'jobs:assign-week'
  | 'jobs:set-assignment'
  | 'jobs:week'
  | 'jobs:history';
