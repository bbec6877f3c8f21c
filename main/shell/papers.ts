import { nowIso } from '#shared/time';
import { updateKeyConfig } from '../key-file';
import type { KeyConfig } from '../keys';
import type { Builders } from '../print';
import { readSetting } from '../settings';
import { state } from '../state';

/**
 * The recovery card can be made during first run, so it uses only what is open by then. It never contains the passphrase,
 * which is not stored anywhere.
 */
export const recoveryCardDocument = {
  'recovery-card': () => {
    const issuedAt = state.config?.recoveryCardIssuedAt;
    const record = (fact: (config: KeyConfig) => KeyConfig) => () => {
      // If the passphrase was replaced while the dialog was open, this is not a card for the new one.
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
