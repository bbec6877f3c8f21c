import type { PdfOptions } from '../types';
import type { Session } from './pipe';

const LETTER_INCHES = { paperWidth: 8.5, paperHeight: 11 };

/** The document comes as a stream, since a whole class on paper may be larger than one message. */
export async function drawPdf(
  page: Session,
  { marginInches, printBackground }: PdfOptions,
): Promise<Uint8Array> {
  const { stream = '' } = await page.send('Page.printToPDF', {
    ...LETTER_INCHES,
    marginTop: marginInches,
    marginRight: marginInches,
    marginBottom: marginInches,
    marginLeft: marginInches,
    printBackground,
    transferMode: 'ReturnAsStream',
  });
  const pieces: Buffer[] = [];
  for (let eof = false; !eof; ) {
    const piece = await page.send('IO.read', { handle: stream, size: 8 * 1024 * 1024 });
    pieces.push(Buffer.from(piece.data, piece.base64Encoded ? 'base64' : 'utf8'));
    eof = piece.eof;
  }
  page.send('IO.close', { handle: stream }).catch(() => undefined);
  return new Uint8Array(Buffer.concat(pieces));
}
