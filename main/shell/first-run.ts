import { Refusal } from '#shared/refusal';
import type { ShellReplies } from '#shared/shell/replies';
import { nowIso } from '#shared/time';
import { disownAll, keepTrouble, moveLiveDataAside } from '../backup';
import { deleteRetrying } from '../disk';
import { changeKeysAlone, updateKeyConfig } from '../key-file';
import { configExists, initializeKeys, readRecoveryCardState, writeConfig } from '../keys';
import { writeSetting } from '../settings';
import { requireDb, requirePaths, requirePlatform, state } from '../state';
import { openLiveDatabase } from './live-database';

class FirstRunRefused extends Refusal {}

interface Details {
  passphrase: string;
  teacherName?: string;
  schoolName?: string;
}

/** Creates the keys and the empty class data. The program opens only after the step with the recovery card. */
export function createInstallation(details: Details): Promise<ShellReplies['firstrun:create']> {
  return changeKeysAlone(async () => {
    const { configPath, dataDir } = requirePaths();
    refuseSecondKey(configPath);
    const { config, masterKey } = await initializeKeys(requirePlatform().secureStorage, details.passphrase);
    refuseSecondKey(configPath);

    // Moves data that has lost its key file to a safety copy, because the new key would never open it.
    moveLiveDataAside();
    // Forgets the earlier backups, and the errors of the last one: they do not belong to the new data.
    disownAll(dataDir);
    keepTrouble(null);
    try {
      writeConfig(configPath, config);
      Object.assign(state, { config, masterKey });
      openLiveDatabase(masterKey);

      const db = requireDb();
      if (details.teacherName) writeSetting(db, 'teacher.name', details.teacherName);
      if (details.schoolName) writeSetting(db, 'school.name', details.schoolName);
    } catch (error) {
      takeBackInstallation();
      throw error;
    }
    state.status = 'first-run';
    return { recoveryCardIssuedAt: config.recoveryCardIssuedAt };
  });
}

/**
 * Deletes the files of a failed attempt, for example on a full disk. They contain no class data yet, and would prevent
 * another attempt.
 */
function takeBackInstallation(): void {
  const { dbPath, blobDir, configPath } = requirePaths();
  state.db?.close();
  for (const member of ['db', 'blobs', 'config', 'masterKey'] as const) delete state[member];
  for (const path of [dbPath, `${dbPath}-wal`, `${dbPath}-shm`, blobDir, configPath]) deleteRetrying(path);
}

function refuseSecondKey(configPath: string): void {
  if (!configExists(configPath)) return;
  throw new FirstRunRefused(
    'Orvane is already set up on this computer. Setting it up again would replace the key that opens your class data, and nothing would open it afterwards.',
  );
}

export function acknowledgeCard({
  acknowledged,
  withoutPrinting = false,
}: {
  acknowledged: boolean;
  withoutPrinting?: boolean;
}): ShellReplies['firstrun:acknowledge-card'] {
  if (!acknowledged) return { status: state.status };
  if (state.status !== 'first-run' || !state.db) {
    throw new FirstRunRefused(
      'Your class data has not been set up yet, so there is nothing to open. Close Orvane and start it again.',
    );
  }
  const card = readRecoveryCardState(state.config);
  if (!card.exists && !withoutPrinting) {
    throw new FirstRunRefused(
      'No recovery card has been made yet. Save it as a PDF or print it first — or say you have written the passphrase down yourself, and Orvane will record that no card was made.',
    );
  }
  // At the next start, the program opens only if this date exists. Whether there is a card does not matter.
  updateKeyConfig((config) => ({ ...config, recoveryCardAcknowledgedAt: nowIso() }));
  state.status = 'ready';
  return { status: state.status, recoveryCardPrinted: card.printed, recoveryCardSaved: card.saved };
}
