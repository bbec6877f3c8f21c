import type { PDFDocumentProxy } from 'pdfjs-dist';
import { useEffect, useRef, useState } from 'react';
import { extensionOf } from '#shared/files/active-content';
import { useAnswer } from '../common/load';
import { Notice } from '../common/notice';
import { drawPage, openPdf } from './pdf';

interface PreviewProps {
  name: string;
  dataUri: string;
  onClose: () => void;
}

/** A document or picture under its row. Its name says which of them it is, as it says what may be opened at all. */
export function Preview({ name, dataUri, onClose }: PreviewProps) {
  return (
    <div className="preview">
      {extensionOf(name) === '.pdf' ? (
        <PdfPages name={name} dataUri={dataUri} />
      ) : (
        <Picture name={name} dataUri={dataUri} />
      )}
      <button type="button" className="btn in-row" onClick={onClose}>
        Close preview
      </button>
    </div>
  );
}

/** It opens under its row, which may stand at the foot of the window. */
const show = (element: HTMLElement | null) => element?.scrollIntoView({ block: 'nearest' });

function Picture({ name, dataUri }: Omit<PreviewProps, 'onClose'>) {
  const [broken, setBroken] = useState(false);
  if (broken)
    return (
      <Notice kind="warn">
        This picture is damaged, or is something else with the name of a picture, so it has no preview.
      </Notice>
    );
  return (
    <img
      src={dataUri}
      alt={name}
      onLoad={(event) => show(event.currentTarget)}
      onError={() => setBroken(true)}
    />
  );
}

function PdfPages({ name, dataUri }: Omit<PreviewProps, 'onClose'>) {
  const { data: open, error } = useAnswer(name, () => openPdf(bytesOf(dataUri)));
  useEffect(() => open?.close, [open]);
  if (error) return <Notice kind="warn">{error}</Notice>;
  if (!open) return <p className="waiting">Opening…</p>;
  const { pdf } = open;
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls, and does so from the keyboard as well.
    <section className="pages" aria-label={name} tabIndex={0} ref={show}>
      {Array.from({ length: pdf.numPages }, (_, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a page is its number.
        <PdfPage key={index} pdf={pdf} number={index + 1} />
      ))}
    </section>
  );
}

/** Drawn once it comes into sight: a long document would take minutes, and all the memory there is. */
function PdfPage({ pdf, number }: { pdf: PDFDocumentProxy; number: number }) {
  const place = useRef<HTMLCanvasElement>(null);
  const [givenUp, setGivenUp] = useState(false);
  useEffect(() => {
    const canvas = place.current;
    if (!canvas) return;
    const seen = new IntersectionObserver(async ([entry]) => {
      // Whoever comes back to the tab sees the earlier document until it is open again.
      if (!entry?.isIntersecting || pdf.loadingTask.destroyed) return;
      seen.disconnect();
      setGivenUp(!(await drawPage(await pdf.getPage(number), canvas)));
    });
    seen.observe(canvas);
    return () => seen.disconnect();
  }, [pdf, number]);
  if (givenUp)
    return (
      <Notice kind="warn">
        Page {number} takes too long to draw, so it has no preview. “Open” hands the document to your
        computer’s own program.
      </Notice>
    );
  return <canvas ref={place} aria-label={`Page ${number} of ${pdf.numPages}`} />;
}

function bytesOf(dataUri: string): Uint8Array {
  const base64 = dataUri.slice(dataUri.indexOf(',') + 1);
  return (Uint8Array as unknown as { fromBase64(text: string): Uint8Array }).fromBase64(base64);
}
