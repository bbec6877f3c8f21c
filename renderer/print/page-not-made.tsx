import { todayIso } from '#shared/time';
import { Sheet } from './sheet';

interface PageNotMadeProps {
  title?: string | undefined;
  templateId: string;
  printedOn?: string;
}

/** Replaces a copy that could not be drawn, so that nobody gets a blank page. */
export function PageNotMade({ title, templateId, printedOn = todayIso() }: PageNotMadeProps) {
  const name = title?.trim();
  return (
    <Sheet
      title="This page could not be made."
      meta={[name || 'this document', `document code ${templateId}`, printedOn]}
    >
      <p>
        Orvane started drawing {name ? `the ${name}` : 'this document'} and stopped part-way through. This
        sheet stands where that page would be, so that nothing hands you a blank one.
      </p>
      <p>
        Your records are as they were. A page is drawn from a copy of them and cannot write anything back.
      </p>
      <p>
        Make the document again from the screen you made it from. If this sheet comes back, the page cannot be
        drawn by this build of Orvane: keep the sheet as the record of that and say which document it names
        when you report it.
      </p>
    </Sheet>
  );
}
