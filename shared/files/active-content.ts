/**
 * Says how dangerous it is to open a filed document. Only the name decides. So this is known before any byte is decrypted,
 * and the type that a file claims for itself changes nothing.
 */
export type ContentClass = 'passive' | 'risky' | 'active';

/** These files run programs or open links. */
export const ACTIVE_EXTENSIONS = [
  ...['.exe', '.com', '.scr', '.msi', '.msp', '.cpl', '.dll'],
  ...['.bat', '.cmd', '.ps1', '.psm1', '.vbs', '.vbe', '.js', '.jse', '.wsf', '.wsh', '.hta', '.reg'],
  ...['.lnk', '.url', '.webloc', '.desktop'],
  ...['.app', '.command', '.sh', '.bash', '.zsh', '.pkg', '.dmg', '.jar', '.scpt', '.applescript'],
  ...['.docm', '.xlsm', '.pptm', '.dotm', '.xlam', '.xltm'],
] as const;

/** These files open in a browser and can contain scripts. */
export const RISKY_EXTENSIONS = ['.html', '.htm', '.xhtml', '.xht', '.svg', '.mht', '.mhtml'] as const;

export const PREVIEWABLE_EXTENSIONS = [
  '.pdf',
  '.png',
  '.jpg',
  '.jpeg',
  '.gif',
  '.webp',
  '.bmp',
  '.avif',
] as const;

const active: ReadonlySet<string> = new Set(ACTIVE_EXTENSIONS);
const risky: ReadonlySet<string> = new Set(RISKY_EXTENSIONS);
const previewable: ReadonlySet<string> = new Set(PREVIEWABLE_EXTENSIONS);

export const MAX_EXT_LENGTH = Math.max(
  8,
  ...[...active, ...risky, ...previewable].map((ext) => ext.length - 1),
);

const MEGABYTE = 1024 * 1024;
export const WARN_BYTES = 25 * MEGABYTE;
/** Larger files cannot be filed. */
export const MAX_BYTES = 200 * MEGABYTE;

export interface OpenDecision {
  allowed: boolean;
  contentClass: ContentClass;
  /** Present if the file is never opened: says why. */
  refusal?: string;
  /** Present if the teacher has to accept a warning before the file is opened. */
  warning?: string;
}

export interface SizeVerdict {
  allowed: boolean;
  warn: boolean;
  message?: string;
}

/**
 * Returns all extensions in the name, in order and in lower case. Dots and spaces at the end do not hide an extension,
 * because Windows ignores them.
 */
export function extensionsIn(name: string): string[] {
  const pieces = name
    .replace(/[\s.]+$/, '')
    .toLowerCase()
    .split('.')
    .slice(1);
  return pieces
    .filter((piece) => piece.length <= MAX_EXT_LENGTH && /^[a-z0-9]+$/.test(piece))
    .map((piece) => `.${piece}`);
}

export function extensionOf(name: string): string {
  return extensionsIn(name).at(-1) ?? '';
}

export function classify(name: string): ContentClass {
  if (extensionsIn(name).some((extension) => active.has(extension))) return 'active';
  const extension = extensionOf(name);
  return extension === '' || risky.has(extension) ? 'risky' : 'passive';
}

export function isPreviewable(name: string): boolean {
  return previewable.has(extensionOf(name));
}

export function openDecision(
  name: string,
  { confirmed = false }: { confirmed?: boolean } = {},
): OpenDecision {
  const contentClass = classify(name);
  if (contentClass === 'active') {
    const refusal =
      'This file can run programs or open web links, so Orvane will not launch it. It is still stored and encrypted here. If you genuinely need to run it, open it from your own file manager — where your computer will give you its own warning.';
    return { allowed: false, contentClass, refusal };
  }
  if (contentClass === 'risky' && !confirmed) {
    const warning =
      'This file opens in a web browser, which can reach the internet even though Orvane never does. Nothing in this app will be sent anywhere — but the page itself may load things from outside. Open it anyway?';
    return { allowed: false, contentClass, warning };
  }
  return { allowed: true, contentClass };
}

export function sizeVerdict(bytes: number): SizeVerdict {
  if (bytes > MAX_BYTES) {
    const message = `That file is ${megabytes(bytes)} MB. The limit is ${megabytes(MAX_BYTES)} MB — every backup carries every attachment, and one very large file makes every backup slower from then on.`;
    return { allowed: false, warn: false, message };
  }
  if (bytes > WARN_BYTES) {
    const message = `That file is ${megabytes(bytes)} MB. It will be stored, but backups carry every attachment, so a few of these will make backups noticeably slower.`;
    return { allowed: true, warn: true, message };
  }
  return { allowed: true, warn: false };
}

/**
 * Rounds to whole megabytes. The messages with this number are only for files above 25 MB, where a decimal does not matter.
 */
const megabytes = (bytes: number) => Math.round(bytes / MEGABYTE);
