import type { PdfOptions } from '../types';
import type { Session } from './pipe';

const LETTER_INCHES = { paperWidth: 8.5, paperHeight: 11 };

export async function drawPdf(
  page: Session,
  { marginInches, printBackground }: PdfOptions,
): Promise<Uint8Array> {
  const options = {
    ...LETTER_INCHES,
    marginTop: marginInches,
    marginRight: marginInches,
    marginBottom: marginInches,
    marginLeft: marginInches,
    printBackground,
  };
  // The document for a whole class can be too large for one message. So the browser writes it to a temporary file in memory,
  // and this reads it in pieces. If the file does not fit there, the browser draws the document again and sends it whole.
  const { stream = '' } = await page.send('Page.printToPDF', { ...options, transferMode: 'ReturnAsStream' });
  try {
    return await readStream(page, stream);
  } catch {
    const { data } = await page.send('Page.printToPDF', options);
    return new Uint8Array(Buffer.from(data, 'base64'));
  } finally {
    page.send('IO.close', { handle: stream }).catch(() => undefined);
  }
}

async function readStream(page: Session, handle: string): Promise<Uint8Array> {
  const pieces: Buffer[] = [];
  for (let eof = false; !eof; ) {
    const piece = await page.send('IO.read', { handle, size: 8 * 1024 * 1024 });
    pieces.push(Buffer.from(piece.data, piece.base64Encoded ? 'base64' : 'utf8'));
    eof = piece.eof;
  }
  return new Uint8Array(Buffer.concat(pieces));
}
