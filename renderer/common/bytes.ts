const KB = 1024;
const MB = KB * KB;

/** A file's size in words: 512 B, 2 KB, 5.5 MB. */
export function formatBytes(bytes: number): string {
  if (bytes < KB) return `${bytes} B`;
  if (bytes < MB) return `${Math.round(bytes / KB)} KB`;
  return `${(bytes / MB).toFixed(1)} MB`;
}
