/** What a printed page says about a form. */
export interface PrintedForm {
  title: string;
  dueDate: string;
  /** Null if the form collects no money. */
  amountCents: number | null;
  amountLabel: string | null;
  needsSignature: boolean;
}

/** The data of each document of this feature. */
export interface FormsDocuments {
  'form-reminder': {
    payload: { 'ID-GN': string; 'ID-LN': string; FRM: PrintedForm };
    params: { sentDate: string; generatedOn: string };
  };
  'form-outstanding': {
    /** Both lists of names have the same order, with one entry per child. */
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
