import { listArchives, type PublishedBackup } from './archive';
import {
  archiveKey,
  KEPT_FILENAME,
  partitionByProvenance,
  readLedger,
  reconcileLedger,
  recordWritten,
  writeLedger,
} from './ledger';
import { planRetention, pruneArchives } from './retention';

/**
 * What follows every archive that was published: it is recorded as ours before anything else looks at the
 * folder, and only then is the folder thinned, among our own archives alone.
 */
export function recordAndPrune(
  dataDir: string,
  folder: string,
  written: PublishedBackup,
): { pruned: string[]; notOurs: number } {
  const ledger = recordWritten(readLedger(dataDir), written.path);
  writeLedger(dataDir, ledger);

  const { ours, notOurs } = partitionByProvenance(listArchives(folder), ledger);
  const kept = readLedger(dataDir, KEPT_FILENAME);
  const plan =
    written.damagedBlobs.length > 0
      ? { keep: ours, prune: [] }
      : planRetention(ours, new Date(), written.filename, written.manifest.slotB.salt);
  const { deleted, refused } = pruneArchives(plan, ledger);
  if (refused.length > 0)
    console.warn(`[backup] retention refused ${refused.length} archive(s) this app did not write`);

  const present = ours.filter((archive) => !deleted.includes(archive.filename));
  writeLedger(
    dataDir,
    reconcileLedger(
      ledger,
      folder,
      present.map((archive) => archive.path),
    ),
  );
  return {
    pruned: deleted,
    notOurs: notOurs.filter((archive) => !kept.has(archiveKey(archive.path))).length,
  };
}
