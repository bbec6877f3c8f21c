import type { PrintAnswer, Printer, Printers } from '../types';
import { run } from './run';

/** The teacher's choice in the print dialog. If she closes the dialog, there is none. */
export interface PrintChoice {
  printer: string;
  copies: number;
}

/** Prints with `lp`, which reads the document from standard input. Its exit code says whether it accepted the document. */
export function createPrinters(
  askWhichPrinter: (
    printers: Printer[],
    title: string,
    unwanted?: AbortSignal,
  ) => Promise<PrintChoice | undefined>,
): Printers {
  async function hand(
    pdf: Uint8Array,
    title: string,
    args: string[],
    signal?: AbortSignal,
  ): Promise<PrintAnswer> {
    const { code, complaint } = await run(
      'lp',
      // The printer's default may be another paper size, and the page would be shrunk to fit it.
      [...args, '-o', 'media=Letter', '-t', title.replace(/^-+/, '') || 'Orvane', '-'],
      { input: pdf, signal },
    );
    if (code === 0) return { success: true };
    const reason = complaint.replace(/^lp: (Error - )?/, '');
    return { success: false, failureReason: reason || 'The printer did not take the page.' };
  }

  return {
    list: listPrinters,
    async print({ pdf, title }, { silent, deviceName }, gone) {
      if (silent && !deviceName) return hand(pdf, title, [], gone);
      const printers = await listPrinters();
      if (silent) {
        const known = printers.some(({ name }) => name === deviceName);
        if (!known)
          return { success: false, failureReason: `No printer named “${deviceName}” is set up here.` };
        return hand(pdf, title, ['-d', String(deviceName)], gone);
      }
      const choice = await askWhichPrinter(printers, title, gone);
      if (!choice) return { success: false, failureReason: 'Print job canceled' };
      return hand(pdf, title, ['-d', choice.printer, '-n', String(choice.copies)], gone);
    },
  };
}

/** Puts the system's default printer first. Returns an empty list if the computer has no print service. */
async function listPrinters(): Promise<Printer[]> {
  const { code, output } = await run('lpstat', ['-l', '-p', '-d']);
  if (code !== 0) return [];
  const usual = /^system default destination: (\S+)/m.exec(output)?.[1];
  const printers: Printer[] = [];
  for (const entry of output.split(/^(?=printer )/m)) {
    const [, name, state] = /^printer (\S+) (\S+)/.exec(entry) ?? [];
    if (!name) continue;
    const description = /^\s+Description: (.*)/m.exec(entry)?.[1] ?? '';
    const displayName = state === 'disabled' ? `${description || name} (paused)` : description;
    printers.push({ name, displayName });
  }
  return printers.sort((a, b) => Number(b.name === usual) - Number(a.name === usual));
}
