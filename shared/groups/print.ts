/** Data for pages that hang on the classroom wall. They show no name of a child except the one that the class uses. */

export interface JobHolder {
  job: string;
  goesBy: string;
  /** The child's number on the class list if another child of the class goes by the same name. Otherwise null. */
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
