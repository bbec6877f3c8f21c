import { useState } from 'react';
import { IPC } from '#shared/ipc/channels';
import type { HealthFlagType } from '#shared/roster/kinds';
import { goesBy } from '#shared/roster/names';
import type { HealthSeverity } from '#shared/roster/replies';
import { invokeMain } from '../../common/client';
import { EmptyState } from '../../common/empty-state';
import { EntryForm } from '../../common/entry-form';
import { CHOOSE, ChoiceField, TextField } from '../../common/fields';
import { limitsOf } from '../../common/limits';
import { stillNeeds } from '../../common/missing-fields';
import { usePress } from '../../common/press';
import type { ProfileTabProps } from '../../common/profile-tab-props';

const HEALTH_KIND_LABELS: Record<HealthFlagType, string> = {
  allergy: 'Allergy',
  medication: 'Medication',
  condition: 'Medical condition',
  'emergency-plan': 'Emergency plan',
  'evacuation-assistance': 'Needs help evacuating',
  other: 'Other',
};
const HEALTH_KINDS = Object.entries(HEALTH_KIND_LABELS).map(([value, label]) => ({
  value: value as HealthFlagType,
  label,
}));

const HEALTH_SEVERITIES: { value: HealthSeverity; label: string; hint: string }[] = [
  {
    value: 'critical',
    label: 'Critical',
    hint: 'Shows on every tab of this profile, and on the emergency sheet, the emergency kit, the sub packet and the support card.',
  },
  { value: 'caution', label: 'Caution', hint: 'On file and visible here. It does not raise the banner.' },
  { value: 'info', label: 'For information', hint: 'On file. Nothing is raised.' },
];

export function HealthFlags({ profile, onChanged }: ProfileTabProps) {
  const { student, healthFlags: flags } = profile;
  const [adding, setAdding] = useState(false);
  const add = { id: 'add-health-flag', onClick: () => setAdding(true) };
  return (
    <section className="card">
      <h2>Health</h2>
      {flags.length === 0 && !adding && (
        <EmptyState
          kind="not-set-up"
          message={`Nothing on file about ${goesBy(student)}’s health.`}
          whatItWillShow="Allergies, medication, emergency plans and evacuation help appear here — and the critical ones ride the banner on every tab and print on the emergency sheet, the kit, the sub packet and the support card."
          action={{ label: 'Record the first one…', ...add }}
        />
      )}
      <ul className="rows">
        {flags.map((flag) => (
          <li key={flag.id}>
            <div>
              <b>{flag.description}</b>{' '}
              {flag.severity === 'critical' && <span className="tag danger">critical</span>}
              <p className="hint">
                {[HEALTH_KIND_LABELS[flag.flag_type] ?? flag.flag_type, flag.action]
                  .filter(Boolean)
                  .join(' · ')}
              </p>
            </div>
          </li>
        ))}
      </ul>
      {adding && (
        <AddHealthFlag
          studentId={student.id}
          onClose={() => setAdding(false)}
          onSaved={async () => {
            // Closes the form after the reload: until then, the card would say that nothing is on file.
            await onChanged('Health flag saved.');
            setAdding(false);
          }}
        />
      )}
      {flags.length > 0 && !adding && (
        <button type="button" className="btn after-rows" {...add}>
          Add a health flag…
        </button>
      )}
    </section>
  );
}

interface AddHealthFlagProps {
  studentId: string;
  onClose: () => void;
  onSaved: () => Promise<void>;
}

function AddHealthFlag({ studentId, onClose, onSaved }: AddHealthFlagProps) {
  const { press, answerFor, busy } = usePress<'save'>();
  const [kind, setKind] = useState<HealthFlagType | ''>('');
  const [severity, setSeverity] = useState<HealthSeverity | ''>('');
  const [description, setDescription] = useState('');
  const [action, setAction] = useState('');
  const chosen = HEALTH_SEVERITIES.find(({ value }) => value === severity);

  const save = () => {
    if (!kind || !severity) return;
    void press('save', async () => {
      await invokeMain(IPC.healthAdd, {
        studentId,
        flag_type: kind,
        description: description.trim(),
        severity,
        ...(action.trim() && { action: action.trim() }),
      });
      await onSaved();
    });
  };

  return (
    <EntryForm
      inCard
      title="Add a health flag"
      refusal={stillNeeds('This flag', [
        { missing: !kind, words: 'what kind it is', field: 'health-kind' },
        { missing: !severity, words: 'how urgent it is', field: 'health-severity' },
        { missing: description.trim() === '', words: 'a description', field: 'health-description' },
      ])}
      confirm="Save the health flag"
      busy={busy()}
      afterPress={answerFor('save')}
      onSubmit={save}
      opened={{ startAt: 'health-description', leave: 'Leave it out', onLeave: onClose }}
    >
      <div className="beside">
        <ChoiceField
          id="health-kind"
          label="What kind"
          choose={CHOOSE}
          options={HEALTH_KINDS}
          value={kind}
          onChange={setKind}
        />
        <ChoiceField
          id="health-severity"
          label="How urgent"
          choose={CHOOSE}
          options={HEALTH_SEVERITIES}
          hint={
            chosen?.hint ??
            'Critical flags ride the banner on every tab and print on the emergency sheet, the kit, the sub packet and the support card.'
          }
          value={severity}
          onChange={setSeverity}
        />
        <TextField
          id="health-description"
          label="What it is"
          {...limitsOf(IPC.healthAdd, 'description')}
          hint="Example: Peanut allergy"
          value={description}
          onChange={setDescription}
        />
        <TextField
          id="health-action"
          label="What to do"
          {...limitsOf(IPC.healthAdd, 'action')}
          hint={[
            'Example: EpiPen in the nurse’s office',
            'Optional, and it is the half a substitute actually needs. It prints beside the flag.',
          ]}
          value={action}
          onChange={setAction}
        />
      </div>
      <p className="hint">A saved flag stays on the record: it cannot be changed or taken back.</p>
    </EntryForm>
  );
}
