import { type ArchiveEntry, joined, readZip, type Source, writeZip } from '../zip';

/** Writes and reads small archives in memory. */

export const zip = (entries: readonly ArchiveEntry[]): Buffer => joined(writeZip(entries));

export const inMemory = (archive: Uint8Array): Source => ({
  size: archive.length,
  read: (offset, length) => [archive.subarray(offset, offset + length)],
});

export const unzip = (archive: Uint8Array): ArchiveEntry[] =>
  Array.from(readZip(inMemory(archive)), ({ path, contents }) => ({ path, data: joined(contents()) }));
