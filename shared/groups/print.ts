/** What hangs on the classroom wall. Children are on it by the name the class calls them, and by nothing else. */

export interface JobHolder {
  job: string;
  goesBy: string;
  /** The place on the class list, where two children of the class go by that name. */
  listNumber: number | null;
}

export interface WeekOfJobs {
  week: number;
  label: string;
  jobs: JobHolder[];
}

interface OfClass {
  sectionName: string;
  generatedOn: string;
}

export interface GroupsDocuments {
  'job-board': {
    payload: { 'ID-GN': { week: number; jobs: JobHolder[] } };
    params: OfClass & { weekLabel: string };
  };
  'group-print': {
    payload: { 'ID-GN': { groups: { label: string; members: string[]; listNumbers: (number | null)[] }[] } };
    params: OfClass & { setLabel: string };
  };
  'rotation-print': {
    payload: { 'ID-GN': { weeks: WeekOfJobs[] } };
    params: OfClass & { weekLabel: string };
  };
}
