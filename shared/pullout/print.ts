interface ChildOut {
  goesBy: string;
  /** The place on the class list, where two children of the class go by that name. */
  listNumber: number | null;
}

/** A row is one child and one session; entry i of each list belongs to row i. */
interface PulloutPage<Sessions> {
  payload: { 'ID-GN': ChildOut[] } & Sessions;
  params: { sectionName: string; date: string; generatedOn: string };
}

export interface TeachersSession {
  service: string;
  kind: string;
  provider: string | null;
  location: string | null;
  leaves: string;
  returns: string;
  /** The date on which it was scheduled. */
  movedFrom: string | null;
}

/** All that a substitute is told. */
export interface SubstitutesSession {
  leaves: string;
  returns: string;
  room: string | null;
}

export interface PulloutDocuments {
  'pullout-teacher': PulloutPage<{ SVC: TeachersSession[] }>;
  'pullout-sub': PulloutPage<{ 'SVC-T': SubstitutesSession[] }>;
}
