import { useState } from 'react';
import { RestoreWizard } from '../backup/restore-wizard';
import { Notice } from '../common/notice';

/** Why the program does not go on, and the one way forward that needs no set-up. */
export function BlockedScreen({ title, reason }: { title: string; reason: string }) {
  const [restoring, setRestoring] = useState(false);
  if (restoring) {
    return (
      <RestoreWizard
        needsPassphrase
        back="Back"
        onBack={() => setRestoring(false)}
        onRestored={() => location.reload()}
      />
    );
  }
  return (
    <section className="card sheet">
      <h1>{title}</h1>
      <Notice kind="error">{reason}</Notice>
      <p className="hint">
        Orvane refuses rather than continuing, because the alternatives — storing your key unprotected, or
        letting a live database sync between computers — put your students’ information at risk in ways that
        are hard to undo.
      </p>
      <h2>If you have a backup and your recovery card</h2>
      <p>
        You can restore onto this computer now. Nothing that is here already will be deleted — it is moved
        aside first — and if anything is wrong with the backup you will be told before anything moves at all.
      </p>
      <button type="button" className="btn main" id="restore" onClick={() => setRestoring(true)}>
        Restore from a backup…
      </button>
    </section>
  );
}
