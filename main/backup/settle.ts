import { listArchives, type PublishedBackup } from './archive';
import {
  archiveKey,
  partitionByProvenance,
  readLedger,
  readThinned,
  recordWritten,
  withoutRemoved,
  writeLedger,
  writtenInto,
} from './ledger';
import { planRetention, pruneArchives } from './retention';

export interface Settled {
  pruned: string[];
  notOurs: number;
  /** False if this computer's own disk does not take the record of the archive. */
  recorded: boolean;
}

/**
 * Called after each archive is published. First records that this installation wrote the archive. Only then lists the folder
 * and deletes old archives, and only those of this installation. Never throws, because the new archive is complete in any
 * case.
 */
export function recordAndPrune(dataDir: string, folder: string, written: PublishedBackup): Settled {
  const ledger = recordWritten(readLedger(dataDir), written.path);
  const recorded = writeLedger(dataDir, ledger);
  try {
    const mayGo = readThinned(dataDir);
    const { ours: thinned, notOurs: others } = partitionByProvenance(listArchives(folder), mayGo);
    const plan =
      written.damagedBlobs.length > 0 || !recorded
        ? { keep: thinned, prune: [] }
        : planRetention(thinned, new Date(), written.filename, written.manifest.slotB.salt);
    const { deleted, refused } = pruneArchives(plan, mayGo);
    if (refused.length > 0)
      console.warn(`[backup] retention refused ${refused.length} archive(s) this app did not write`);
    if (deleted.length > 0) {
      const removed = plan.prune.filter(({ filename }) => deleted.includes(filename));
      writeLedger(
        dataDir,
        withoutRemoved(
          ledger,
          removed.map(({ path }) => path),
        ),
      );
    }
    const ours = new Set(writtenInto(dataDir, folder));
    const notOurs = others.filter((archive) => !ours.has(archiveKey(archive.path)));
    return { pruned: deleted, notOurs: notOurs.length, recorded };
  } catch (error) {
    console.warn(`[backup] retention in ${folder} did not run: ${(error as Error).message}`);
    return { pruned: [], notOurs: 0, recorded };
  }
}
