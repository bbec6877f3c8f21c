import { existsSync, readFileSync } from 'node:fs';
import { Refusal } from '#shared/refusal';
import type { RecoveryCardState } from '#shared/shell/replies';
import { writeFileAtomic } from '../disk';
import { type SlotBObject, validateSlotBObject } from './slot-b';

export const CONFIG_VERSION = 1;

/** The key file. It contains the master key twice, encrypted: for this computer, and with the recovery passphrase. */
export interface KeyConfig {
  version: typeof CONFIG_VERSION;
  /** The master key, encrypted by this computer's secure storage. */
  slotA: string;
  slotB: SlotBObject;
  /** When the current passphrase was set. Despite its name, this never says when a card was printed or saved. */
  recoveryCardIssuedAt: string;
  /** When the teacher finished the step with the recovery card in first run. A new passphrase does not change this. */
  recoveryCardAcknowledgedAt?: string;
  recoveryCardPrintedAt?: string;
  /** Older key files have this instead of `recoveryCardPrintedAt`. */
  recoveryCardPrinted?: boolean;
  recoveryCardSavedAt?: string;
  previousPassphraseRetiredAt?: string;
}

export class ConfigCorrupt extends Refusal {
  constructor(detail: string) {
    super(
      `Orvane's key file could not be read (${detail}).\n\nIf you have a backup and your recovery passphrase, you can restore from it.`,
    );
  }
}

export function configExists(path: string): boolean {
  return existsSync(path);
}

export function readConfig(path: string): KeyConfig {
  const config = parseConfig(path);
  if (config?.version !== CONFIG_VERSION)
    throw new ConfigCorrupt(`unsupported config version ${String(config?.version)}`);
  if (typeof config.slotA !== 'string' || config.slotA === '')
    throw new ConfigCorrupt('the daily-unlock key is missing');
  try {
    validateSlotBObject(config.slotB);
  } catch (error) {
    throw new ConfigCorrupt((error as Error).message);
  }
  if (typeof config.recoveryCardIssuedAt !== 'string')
    throw new ConfigCorrupt('the recovery card date is missing');
  return config as unknown as KeyConfig;
}

function parseConfig(path: string): Record<string, unknown> | null {
  try {
    return JSON.parse(readFileSync(path, 'utf8'));
  } catch {
    throw new ConfigCorrupt('it is not valid JSON');
  }
}

/** Only for a new key file, in first run or a restore. `updateKeyConfig` makes all changes. */
export function writeConfig(path: string, config: KeyConfig): void {
  writeFileAtomic(path, JSON.stringify(config, null, 2));
}

export function readRecoveryCardState(config?: KeyConfig): RecoveryCardState {
  const text = (value: unknown) => (typeof value === 'string' ? value : null);
  const printedAt = text(config?.recoveryCardPrintedAt);
  const savedAt = text(config?.recoveryCardSavedAt);
  const printed = printedAt !== null || config?.recoveryCardPrinted === true;
  const saved = savedAt !== null;
  return {
    printed,
    printedAt,
    saved,
    savedAt,
    exists: printed || saved,
    acknowledged: text(config?.recoveryCardAcknowledgedAt) !== null,
  };
}
