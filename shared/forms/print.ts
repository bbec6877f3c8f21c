/** What stands on paper about a form. */
export interface PrintedForm {
  title: string;
  dueDate: string;
  /** Null when it collects no money. */
  amountCents: number | null;
  amountLabel: string | null;
  needsSignature: boolean;
}

/** What each document of this feature is made of. */
export interface FormsDocuments {
  'form-reminder': {
    payload: { 'ID-GN': string; 'ID-LN': string; FRM: PrintedForm };
    params: { sentDate: string; generatedOn: string };
  };
  'form-outstanding': {
    /** Entry i of both lists is one child. */
    payload: { 'ID-GN': string[]; 'ID-LN': string[]; FRM: PrintedForm };
    params: {
      sentDate: string;
      asOf: string;
      sectionName: string;
      count: number;
      generatedOn: string;
      handling: string;
    };
  };
}
