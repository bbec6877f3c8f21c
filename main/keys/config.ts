import { existsSync, readFileSync } from 'node:fs';
import { Refusal } from '#shared/refusal';
import type { RecoveryCardState } from '#shared/shell/replies';
import { writeFileAtomic } from '../disk';
import { type SlotBObject, validateSlotBObject } from './slot-b';

export const CONFIG_VERSION = 1;

/** The key file. The master key stands in it twice, wrapped: for this computer, and for the recovery passphrase. */
export interface KeyConfig {
  version: typeof CONFIG_VERSION;
  /** What this computer's secure storage made of the key. */
  slotA: string;
  slotB: SlotBObject;
  /** When the passphrase now in force was set: the key's date, never a card's. */
  recoveryCardIssuedAt: string;
  /** The teacher is through the first-run card gate. Outlives every passphrase change. */
  recoveryCardAcknowledgedAt?: string;
  recoveryCardPrintedAt?: string;
  /** The older form of the printed fact, still found in key files. */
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

/** Only for a file that does not stand yet: first run and a restore. Every change goes through `updateKeyConfig`. */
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
