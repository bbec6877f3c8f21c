const KB = 1024;
const MB = KB * KB;

/** Returns a size such as "512 B", "2 KB" or "5.5 MB". */
export function formatBytes(bytes: number): string {
  if (bytes < KB) return `${bytes} B`;
  if (bytes < MB) return `${Math.round(bytes / KB)} KB`;
  return `${(bytes / MB).toFixed(1)} MB`;
}
