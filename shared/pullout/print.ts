interface ChildOut {
  goesBy: string;
  /** The child's number on the class list, if another child of the class goes by the same name. Otherwise null. */
  listNumber: number | null;
}

/** Each row of the page is one child in one session. Entry i of each list in `payload` belongs to row i. */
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
  /** The original date of a moved session. */
  movedFrom: string | null;
}

/** A substitute sees only this, and not which service the child goes to. */
export interface SubstitutesSession {
  leaves: string;
  returns: string;
  room: string | null;
}

export interface PulloutDocuments {
  'pullout-teacher': PulloutPage<{ SVC: TeachersSession[] }>;
  'pullout-sub': PulloutPage<{ 'SVC-T': SubstitutesSession[] }>;
}
