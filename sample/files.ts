import type { AttachScope } from '#shared/ipc/payloads/files';
import { attach, type Filing } from '../main/files/filing';
import { mimeForName } from '../main/files/mime';
import { requireBlobs, requireDb } from '../main/state';
import { onePage, pdfFile } from './pdf';
import type { Child, Sample } from './sample';

/** Adds files from parents and the school office, with the kind of names that they give them. */
export function files({ ask, at, days, random, year, classes }: Sample): void {
  const file = (name: string, scope: AttachScope, more: Partial<Filing> = {}) =>
    at(random.pick(days), '16:20', () => {
      const bytes = name.endsWith('.bmp') ? picture() : letter(name, scope.kind);
      // The channel would answer later. But the sample is written in one transaction, which cannot wait.
      return attach(requireDb(), requireBlobs(), bytes, { name, mime: mimeForName(name) }, { scope, ...more })
        .id;
    });
  const of = (...children: Child[]) => ({
    kind: 'student' as const,
    studentIds: children.map((child) => child.id),
  });

  const ofYear = { kind: 'year' as const, yearId: year.id };
  file('School calendar.pdf', ofYear, { tags: ['calendar'] });
  file('Certificate – Reading in small groups.pdf', ofYear, { tags: ['pd'] });
  for (const { id, children } of classes) {
    file('Snack list.csv', { kind: 'section', sectionId: id });
    const [first, second, third, fourth, fifth] = random.some(children, 5) as [
      Child,
      Child,
      Child,
      Child,
      Child,
    ];
    file('Custody order, signed copy for both schools (final) 2.pdf', of(first, second), {
      tags: ['custody'],
    });
    file('Asthma action plan.pdf', of(first), { tags: ['health', 'signed'] });
    file('IMG_2041.bmp', of(first), { tags: ['reading log'] });
    file('Reading games.exe', of(first));
    file('Letter from the speech therapist.html', of(first));
    file('Scan0001', of(third), { tags: ['health'] });
    ask('files:void', { attachmentId: file('Report 2025.pdf', of(third)), reason: 'Filed twice' });
    ask('files:destroy', {
      attachmentId: file('Passport.pdf', of(fourth)),
      reason: 'The family asked for it to be deleted',
    });
    for (const child of random.some(children, children.length / 4))
      file('Permission slip – science museum.pdf', of(child), { tags: ['trip', 'signed'] });
    file('Vacation days.pdf', of(fifth));
  }
}

/** Returns a PDF of one page with a few lines of text. */
function letter(title: string, about: string): Buffer {
  const lines = [
    title.replace(/[()\\]|\.\w+$/g, '').replace('–', '-'),
    '',
    'Maple Street Elementary School',
    `About a ${about}.`,
  ];
  const text = lines.map((line) => `(${line}) Tj T*`).join('\n');
  return pdfFile(
    onePage(
      `BT /F 16 Tf 26 TL 72 700 Td\n${text}\nET`,
      '/Font << /F 5 0 R >>',
      '<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding >>',
    ),
  );
}

/** Returns a bitmap of a red disc, in place of a photo. */
function picture(): Buffer {
  const [width, height] = [160, 120];
  const head = Buffer.alloc(54);
  head.write('BM');
  head.writeUInt32LE(54 + width * height * 3, 2);
  head.writeUInt32LE(54, 10);
  head.writeUInt32LE(40, 14);
  head.writeInt32LE(width, 18);
  head.writeInt32LE(height, 22);
  head.writeUInt16LE(1, 26);
  head.writeUInt16LE(24, 28);
  const dots = Array.from({ length: width * height }, (_, dot) => {
    const isInside = Math.hypot((dot % width) - width / 2, Math.floor(dot / width) - height / 2) < 44;
    return isInside ? [50, 60, 190] : [215, 230, 235];
  });
  return Buffer.concat([head, Buffer.from(dots.flat())]);
}
