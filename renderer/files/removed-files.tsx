import type { RemovedAttachment } from '#shared/files/replies';
import type { Ask } from '../common/ask-panel';
import { EmptyState } from '../common/empty-state';
import { ListTable } from '../common/list-table';
import { FiledUnderNames, leaves } from './found-files';
import { destroyFile } from './questions';

interface RemovedFilesProps {
  files: readonly RemovedAttachment[];
  ask: Ask;
  say: (sentence: string) => void;
}

/** Lists the removed files, and says whether each is still on this computer. */
export function RemovedFiles({ files, ask, say }: RemovedFilesProps) {
  return (
    <>
      <p className="hint">
        Files taken off every list. Orvane keeps a removed file on this computer until you destroy it, and
        puts it in every backup made from now on, so a restore brings it back. Destroying deletes the file and
        keeps its name, the day and your reason here.
      </p>
      {files.length === 0 && (
        <EmptyState
          kind="allClear"
          message="No files have been removed."
          detail="A file taken off a child, a class or the year lists here with the day and the reason, and stays on this computer until it is destroyed."
        />
      )}
      {files.length > 0 && (
        <section className="card">
          <ListTable
            label="Removed files"
            rows={files}
            keyOf={(file) => file.id}
            columns={[
              [
                'File',
                ({ name, createdAt, source }) => (
                  <>
                    <b>{name}</b>
                    <p className="hint">
                      {`attached ${createdAt.slice(0, 10)}${source === 'generated' ? ' · made here' : ''}`}
                    </p>
                  </>
                ),
              ],
              [
                'Removed',
                ({ removedAt, removeReason }) => (
                  <>
                    {removedAt.slice(0, 10)}
                    <p className="hint">{removeReason}</p>
                  </>
                ),
              ],
              ['Was filed under', ({ filedUnder }) => <FiledUnderNames filedUnder={filedUnder} />],
              [
                'The file itself',
                (file) =>
                  file.destroyed ? (
                    <>
                      {`Destroyed ${file.destroyed.at.slice(0, 10)}`}
                      <p className="hint">{file.destroyed.reason}</p>
                    </>
                  ) : (
                    <>
                      <p>
                        {file.bytesPresent
                          ? 'Kept on this computer.'
                          : 'Not on this computer, so not in backups made from now on. Versions of Orvane before 1.0.7 cleared removed files at the next start.'}
                      </p>
                      <button
                        type="button"
                        className="btn in-row"
                        onClick={() => ask(destroyFile(file, 'screen', leaves(file), say))}
                      >
                        Destroy this file…
                      </button>
                    </>
                  ),
              ],
            ]}
          />
        </section>
      )}
    </>
  );
}
