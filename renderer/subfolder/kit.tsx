import { FileDown, Printer } from 'lucide-react';
import { IPC } from '#shared/ipc/channels';
import { ReasonedButton } from '../common/buttons';
import { invokeMain } from '../common/client';
import type { Destination } from '../common/documents';
import type { Folder } from './folder';
import { printedKitReport, savedKitReport } from './reports';

/** Stands in the toolbar of the packet. */
export function KitExits({ yearId, sectionId, date, press: { press, busy, answerFor, say } }: Folder) {
  const make = async (destination: Destination) => {
    if (sectionId === undefined) return;
    let beside: string | undefined;
    const made = await press(`kit-${destination}`, async () => {
      const result = await invokeMain(IPC.subPrintKit, { sectionId, yearId, targetDate: date, destination });
      if (destination === 'print') return printedKitReport(result);
      beside = savedKitReport(result);
    });
    if (made && beside) say(`kit-${destination}`, beside);
  };

  const control = (destination: Destination, words: string) => {
    const Icon = destination === 'save' ? FileDown : Printer;
    return (
      <ReasonedButton
        className="btn exit"
        reason={
          sectionId === undefined ? 'Choose a class above — the kit holds one class’s emergency pages.' : null
        }
        waitsForPress
        focusOnRefusal="section"
        busy={busy(`kit-${destination}`)}
        afterPress={answerFor(`kit-${destination}`)}
        onClick={() => void make(destination)}
      >
        <Icon className="icon" aria-hidden="true" />
        {words}
      </ReasonedButton>
    );
  };
  return (
    <div className="exits">
      {control('save', 'Save the emergency kit as a PDF…')}
      {control('print', 'Print the emergency kit to a printer…')}
    </div>
  );
}
