import './shell.css';
import { useState } from 'react';
import {
  EXAMPLE_REFUSED,
  isTheExample,
  PASSPHRASE_EXAMPLE,
  PASSPHRASE_SHAPE,
  passphraseLongEnough,
} from '#shared/crypto/passphrase';
import { IPC } from '#shared/ipc/channels';
import type { FirstRunState } from '#shared/shell/replies';
import { RestoreWizard } from '../backup';
import { invokeMain } from '../common/client';
import { EntryForm } from '../common/entry-form';
import { TextField } from '../common/fields';
import { limitsOf } from '../common/limits';
import type { FormRefusal } from '../common/missing-fields';
import { usePress } from '../common/press';
import { CardStep } from './card-step';

interface FirstRunProps {
  facts: FirstRunState | null;
  /** Loads the status of the program again, after the card step or a restore. */
  onDone: () => Promise<void>;
}

/**
 * Sets up the program: the recovery passphrase first, then the recovery card. Or restores a backup instead. After the
 * passphrase step the keys exist, so there is no way back to it.
 */
export function FirstRun({ facts, onDone }: FirstRunProps) {
  const [step, setStep] = useState<'details' | 'card' | 'restore'>(
    facts?.step === 'recovery-card' ? 'card' : 'details',
  );
  const [issuedAt, setIssuedAt] = useState(facts?.issuedAt ?? null);
  const [typed, setTyped] = useState<Details>({ teacher: '', school: '', passphrase: '', again: '' });

  if (step === 'card') return <CardStep facts={facts} issuedAt={issuedAt} onDone={onDone} />;
  if (step === 'restore') {
    return (
      <RestoreWizard
        needsPassphrase
        back="Back to setting up"
        onBack={() => setStep('details')}
        onRestored={onDone}
      />
    );
  }
  return (
    <DetailsStep
      typed={typed}
      onType={(change) => setTyped((all) => ({ ...all, ...change }))}
      onCreated={(created) => {
        setIssuedAt(created);
        setStep('card');
      }}
      onRestore={() => setStep('restore')}
    />
  );
}

interface Details {
  teacher: string;
  school: string;
  passphrase: string;
  again: string;
}

/** Returns why the passphrase cannot be used yet, and the field to correct. Null if it can. */
function passphraseRefusal({ passphrase, again }: Details): FormRefusal | null {
  if (passphrase.trim() === '')
    return {
      sentence: 'Choose a recovery passphrase first — four words you will remember is the right shape.',
      focus: 'pass',
    };
  if (!passphraseLongEnough(passphrase))
    return {
      sentence:
        'That is a little short to be the only way back into your data. Four words you will remember gets you there; the strength comes from the words, not from capitals or symbols.',
      focus: 'pass',
    };
  if (isTheExample(passphrase)) return { sentence: EXAMPLE_REFUSED, focus: 'pass' };
  if (again === '')
    return {
      sentence: 'Type the passphrase a second time, so a slip of the keyboard cannot lock you out.',
      focus: 'confirm',
    };
  if (again !== passphrase)
    return {
      sentence: 'The two do not match yet. Check the second one against the first.',
      focus: 'confirm',
    };
  return null;
}

interface DetailsStepProps {
  typed: Details;
  onType: (change: Partial<Details>) => void;
  onCreated: (issuedAt: string) => void;
  onRestore: () => void;
}

function DetailsStep({ typed, onType, onCreated, onRestore }: DetailsStepProps) {
  const { press, answerFor, busy } = usePress<'continue'>();
  const creating = busy();

  const create = () =>
    press('continue', async () => {
      const { recoveryCardIssuedAt } = await invokeMain(IPC.firstRunCreate, {
        passphrase: typed.passphrase,
        ...(typed.teacher && { teacherName: typed.teacher }),
        ...(typed.school && { schoolName: typed.school }),
      });
      onCreated(recoveryCardIssuedAt);
    });

  return (
    <section className="card sheet">
      <h1>Set up Orvane</h1>
      <p className="lead">
        Everything stays on this computer. There is no account and nothing is sent anywhere.
      </p>
      <EntryForm
        inCard
        refusal={creating ? null : passphraseRefusal(typed)}
        confirm="Continue"
        busy={creating}
        afterPress={answerFor('continue')}
        onSubmit={create}
      >
        <div className="beside">
          <TextField
            id="teacher"
            label="Your name"
            {...limitsOf(IPC.firstRunCreate, 'teacherName')}
            autoFocus
            value={typed.teacher}
            onChange={(teacher) => onType({ teacher })}
          />
          <TextField
            id="school"
            label="School"
            {...limitsOf(IPC.firstRunCreate, 'schoolName')}
            value={typed.school}
            onChange={(school) => onType({ school })}
          />
        </div>
        <TextField
          id="pass"
          label="Recovery passphrase"
          {...limitsOf(IPC.firstRunCreate, 'passphrase')}
          type="password"
          autoComplete="new-password"
          hint={[
            `${PASSPHRASE_SHAPE} You will not type this day to day; it is for getting your data back on a new computer, and it is the only thing that can.`,
            PASSPHRASE_EXAMPLE,
          ]}
          value={typed.passphrase}
          onChange={(passphrase) => onType({ passphrase })}
        />
        <TextField
          id="confirm"
          label="Type it again"
          type="password"
          autoComplete="new-password"
          wrong={typed.again !== '' && typed.again !== typed.passphrase ? 'These do not match.' : null}
          value={typed.again}
          onChange={(again) => onType({ again })}
        />
      </EntryForm>
      <hr />
      <p className="hint">
        Moving from another computer? If you have an Orvane backup and the recovery passphrase from its card,
        you can bring your class across instead of starting fresh.
      </p>
      <button type="button" className="btn" id="restore" onClick={onRestore}>
        Restore from a backup…
      </button>
    </section>
  );
}
