import { useEffect, useState } from 'react';
import { formatKeepUntil } from '#shared/backup/dates';
import type { ArchiveRow, BackupListView } from '#shared/backup/replies';
import { IPC } from '#shared/ipc/channels';
import { dateAndTime } from '#shared/text/dates';
import { useAppContext } from '../common/app-context';
import { useAskPanel } from '../common/ask-panel';
import { ReasonedButton, ReasonLineToolbar } from '../common/buttons';
import { formatBytes } from '../common/bytes';
import { invokeMain, mainEvents, onMainEvent } from '../common/client';
import { useLoad } from '../common/load';
import { Notice, StatusLine } from '../common/notice';
import { usePress } from '../common/press';
import { RestoreWizard } from './restore-wizard';
import {
  afterBackup,
  afterFolderChange,
  archiveRemarks,
  beforeFolderChange,
  OTHER_PASSPHRASE,
} from './sentences';

const NOT_KNOWN: BackupListView = { folder: null, archives: [], fallback: null };

/** Shows the backup folder and the backups, makes new ones, and restores one. */
export function Backups() {
  const list = useLoad(IPC.backupList);
  const { reload } = list;
  // If the list cannot be loaded, the screen says nothing about folder and backups. But the teacher can still choose a
  // folder and restore a backup.
  const known = list.data !== undefined;
  const { folder, archives, fallback } = list.data ?? NOT_KNOWN;
  const nowhere = known && !folder;
  const { status, countAgain } = useAppContext();
  const trouble = status?.backupTrouble;
  const [notice, setNotice] = useState<{ kind: 'done' | 'warn'; sentence: string } | null>(null);
  const [restoring, setRestoring] = useState(false);
  const { press, answerFor, say, busy } = usePress<'folder' | 'backup'>();
  const { ask, panel } = useAskPanel();

  // Backups are also made when the program starts, every day, and by other screens.
  useEffect(() => onMainEvent(mainEvents().backupStateChanged, () => void reload()), [reload]);

  const readAgain = () => {
    countAgain('setup');
    return reload();
  };

  const chooseFolder = (left: { folder: string; count: number } | null) =>
    press('folder', async () => {
      const chosen = await invokeMain(IPC.chooseFolder, { purpose: 'backup' });
      if (chosen.canceled || !chosen.path) return;
      await invokeMain(IPC.settingsWrite, { key: 'backup.folder', value: chosen.path });
      const sentence =
        left && left.folder !== chosen.path && afterFolderChange(chosen.path, left.count, left.folder);
      setNotice(sentence ? { kind: 'warn', sentence } : null);
      await readAgain();
    });

  const changeFolder = () => {
    // The folder dialog is open already.
    if (busy('folder')) return;
    if (!folder || archives.length === 0) {
      void chooseFolder(null);
      return;
    }
    const count = archives.length;
    ask({
      aria: 'Changing the backup folder',
      title: 'Change the backup folder?',
      ...beforeFolderChange(count, folder),
      fields: [],
      confirm: 'Choose a new folder…',
      cancel: 'Keep this folder',
      run: () => chooseFolder({ folder, count }),
    });
  };

  const backUp = () => {
    setNotice(null);
    void press('backup', async () => {
      const result = await invokeMain(IPC.backupNow);
      if ('skipped' in result) say('backup', result.skipped);
      else
        setNotice({
          kind: result.removedFilesNotCarried > 0 ? 'warn' : 'done',
          sentence: afterBackup(result),
        });
      await reload();
    });
  };

  const head = (
    <header className="screen-head">
      <h1>Backups</h1>
    </header>
  );
  if (restoring) {
    return (
      <>
        {head}
        <RestoreWizard
          back="Back to your backups"
          onBack={() => setRestoring(false)}
          onRestored={() => {
            setNotice(null);
            void readAgain();
          }}
        />
      </>
    );
  }
  if (!known && !list.error) return head;
  return (
    <>
      {head}
      {panel}
      <div className="stack">
        {list.error && <Notice kind="error">{list.error}</Notice>}
        {trouble && trouble !== answerFor('backup') && <Notice kind="warn">{trouble}</Notice>}
        <StatusLine kind={notice?.kind} sentence={notice?.sentence ?? null} />
        <section className="card form">
          <h2>Backup folder</h2>
          {folder && <p className="path">{folder}</p>}
          {nowhere && (
            <p className="hint">
              No backup folder chosen yet. A second disk is best — a backup on the same drive as your data
              does not survive that drive failing.
            </p>
          )}
          <ReasonLineToolbar>
            <ReasonedButton
              id="backup-folder"
              className={nowhere ? 'btn main' : 'btn'}
              reason={null}
              afterPress={answerFor('folder')}
              onClick={changeFolder}
            >
              {folder ? 'Change folder…' : 'Choose folder…'}
            </ReasonedButton>
            <ReasonedButton
              className={nowhere ? 'btn' : 'btn main'}
              reason={nowhere ? 'Choose a backup folder first — there is nowhere to put a backup yet.' : null}
              focusOnRefusal="backup-folder"
              busy={busy('backup')}
              afterPress={answerFor('backup')}
              onClick={backUp}
            >
              {busy('backup') ? 'Backing up…' : 'Back up now'}
            </ReasonedButton>
          </ReasonLineToolbar>
        </section>

        <section className="card form">
          <h2>Backups on hand</h2>
          {archives.length > 0 ? (
            <ul className="rows">
              {archives.map((archive) => (
                <Archive
                  key={archive.filename}
                  archive={archive}
                  remarks={archiveRemarks(archive, formatKeepUntil)}
                />
              ))}
            </ul>
          ) : (
            known && <p>None yet.</p>
          )}
          <p className="hint">
            Orvane keeps one backup per day for the last week, plus one per week for the four weeks before
            that. Older ones are removed automatically — never the newest, never the last one remaining, and
            never the last backup an earlier passphrase opens while its recovery card is still to be kept.
          </p>
          <p className="hint">
            That applies to the backups Orvane has a record of writing. Everything else in this folder is
            marked <b>Kept</b> above and is never removed automatically: backups made before this version, and
            any file you copied in, downloaded, or restored from. Remove those yourself when you no longer
            want them.
          </p>
          <button type="button" className="btn" id="restore" onClick={() => setRestoring(true)}>
            Restore from a backup…
          </button>
        </section>

        {fallback && (
          <section className="card form">
            <h2>Backups Orvane made before updates</h2>
            <p className="hint path">{fallback.folder}</p>
            <p className="hint">
              Before an update that changes how your data is stored, and before a restore, Orvane backs up
              first. When no backup folder was set, or it could not be reached, the backup went here instead.
              These are on the same drive as your data, so they do not protect you if this computer is lost —
              copy them to your backup folder or a USB stick. “Restore from a backup…” can open any of them by
              file. Orvane keeps them under the same rule as the folder above.
            </p>
            <ul className="rows">
              {fallback.archives.map((archive) => (
                <Archive
                  key={archive.filename}
                  archive={archive}
                  remarks={archive.opensWith === 'earlier' ? [OTHER_PASSPHRASE] : []}
                />
              ))}
            </ul>
          </section>
        )}
      </div>
    </>
  );
}

function Archive({ archive, remarks }: { archive: ArchiveRow; remarks: string[] }) {
  return (
    <li>
      <div>
        <b>{dateAndTime(archive.createdAt)}</b>
        <p className="hint path">{archive.filename}</p>
        {remarks.map((remark) => (
          <p className="hint" key={remark}>
            {remark}
          </p>
        ))}
      </div>
      <span>{formatBytes(archive.bytes)}</span>
    </li>
  );
}
