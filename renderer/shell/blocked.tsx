import './shell.css';
import { useState } from 'react';
import { IPC } from '#shared/ipc/channels';
import { AS_ON_THE_CARD, RestoreWizard } from '../backup';
import { invokeMain } from '../common/client';
import { EntryForm } from '../common/entry-form';
import { TextField } from '../common/fields';
import { limitsOf } from '../common/limits';
import { Notice } from '../common/notice';
import { usePress } from '../common/press';

/**
 * Says why Orvane cannot open its data, and offers what works without that: restoring a backup, or the recovery passphrase.
 */
export function BlockedScreen({
  title,
  reason,
  opensWithPassphrase,
}: {
  title: string;
  reason: string;
  opensWithPassphrase: boolean;
}) {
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
      {opensWithPassphrase && <OpenAgain />}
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
      <button
        type="button"
        className={opensWithPassphrase ? 'btn' : 'btn main'}
        id="restore"
        onClick={() => setRestoring(true)}
      >
        Restore from a backup…
      </button>
    </section>
  );
}

/** Asks for the recovery passphrase. The data is intact, but this computer has lost its key to it. */
function OpenAgain() {
  const [passphrase, setPassphrase] = useState('');
  const { press, answerFor, busy } = usePress<'open'>();
  const open = () =>
    press('open', async () => {
      await invokeMain(IPC.unlockAgain, { passphrase });
      location.reload();
    });
  return (
    <>
      <h2>Your class data is still here</h2>
      <p>
        This computer has lost its key to it, as happens when its key store is reset. Your recovery passphrase
        opens it, and Orvane then keeps a new key on this computer. Your recovery card stays as it is.
      </p>
      <EntryForm
        inCard
        confirm="Open my class data"
        busy={busy('open')}
        afterPress={answerFor('open')}
        onSubmit={open}
      >
        <TextField
          id="unlock-pass"
          label="Recovery passphrase"
          {...limitsOf(IPC.unlockAgain, 'passphrase')}
          required="Type the passphrase from your recovery card."
          type="password"
          autoComplete="off"
          placeholder="from your recovery card"
          hint={AS_ON_THE_CARD}
          value={passphrase}
          onChange={setPassphrase}
        />
      </EntryForm>
    </>
  );
}
