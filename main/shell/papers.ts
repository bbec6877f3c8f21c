import { nowIso } from '#shared/time';
import { updateKeyConfig } from '../key-file';
import type { KeyConfig } from '../keys';
import type { Builders } from '../print';
import { readSetting } from '../settings';
import { state } from '../state';

/** It can be made during first run, with whatever is open by then. It never holds the passphrase, which nobody stores. */
export const recoveryCardDocument = {
  'recovery-card': () => {
    const issuedAt = state.config?.recoveryCardIssuedAt;
    const record = (fact: (config: KeyConfig) => KeyConfig) => () => {
      // A card for a passphrase that was replaced while the dialog was open is no card for the new one.
      if (state.config && state.paths && state.config.recoveryCardIssuedAt === issuedAt)
        updateKeyConfig(fact);
    };
    return {
      payload: {},
      params: {
        teacherName: settingAsText('teacher.name'),
        schoolName: settingAsText('school.name'),
        printedAt: nowIso(),
        issuedAt: issuedAt ?? nowIso(),
        dataDir: state.paths?.dataDir ?? '',
      },
      whenPrinted: record(({ recoveryCardPrinted: _, ...config }) => ({
        ...config,
        recoveryCardPrintedAt: nowIso(),
      })),
      whenSaved: record((config) => ({ ...config, recoveryCardSavedAt: nowIso() })),
    };
  },
} satisfies Partial<Builders>;

const settingAsText = (key: string): string => String((state.db && readSetting(state.db, key)) ?? '');
