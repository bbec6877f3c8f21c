import type { Ask, AskRequest } from './ask-panel';
import { hasStartedTyping } from './interactions/user-activity';
import { listPrinters } from './print-or-save';

interface PrinterQuestion extends Omit<AskRequest, 'fields' | 'run'> {
  /** The message on a computer without a printer. It says what to do instead. */
  noPrinter: string;
  print: (deviceName: string) => Promise<unknown>;
}

/**
 * Asks which printer to use for many print jobs, so that not each of them opens a dialog. Rejects if there is no printer.
 */
export async function askForPrinter(ask: Ask, question: PrinterQuestion): Promise<void> {
  const { noPrinter, print, ...request } = question;
  const { printers } = await listPrinters();
  if (printers.length === 0) throw new Error(noPrinter);
  ask({
    ...request,
    // Finding the printers can take seconds, and the teacher may be typing elsewhere by then.
    leavesFocus: hasStartedTyping(),
    fields: [
      {
        id: 'which-printer',
        label: 'Which printer?',
        kind: 'choice',
        choose: 'Which printer…',
        missing: 'the printer',
        options: printers.map(({ name, displayName }) => ({ value: name, label: displayName })),
      },
    ],
    run: (values) => print(values['which-printer']),
  });
}
