import { IPC } from '#shared/ipc/channels';
import { DESIGNATION_KINDS, type DesignationKind, RTI_TIERS } from '#shared/support/kinds';
import type { SupportDesignation } from '#shared/support/replies';
import { describeDesignation } from '#shared/support/rules';
import { invokeMain } from '../common/client';
import { omitEmpty, useDraft } from '../common/draft';
import { EntryForm } from '../common/entry-form';
import { CHOOSE, ChoiceField, DateField, TextField, wordOptions } from '../common/fields';
import { limitsOf } from '../common/limits';
import type { FormRefusal } from '../common/missing-fields';
import { useOpenRows } from '../common/open-rows';
import { useOwnPress } from '../common/press';
import { RecordRow } from '../common/record-row';
import type { SupportPlan } from './plan';

const KIND_LABELS: Record<DesignationKind, string> = {
  iep: 'IEP',
  '504': '504',
  rti: 'RTI',
  ell: 'ELL',
  gifted: 'Gifted',
  other: 'Other',
};
const KINDS = DESIGNATION_KINDS.map((value) => ({ value, label: KIND_LABELS[value] }));

export function Designations({
  designations,
  ...plan
}: SupportPlan & { designations: SupportDesignation[] }) {
  const correcting = useOpenRows<SupportDesignation>();
  const remove = ({ id }: SupportDesignation) =>
    plan.ask({
      aria: 'Removing a support designation',
      title: 'Take this designation off',
      keeps:
        'The designation stays in the record with your reason beside it, so next term it is clear whether the plan ended or somebody mis-clicked. It stops appearing on the support card and in the caseload.',
      fields: [
        {
          id: 'why',
          kind: 'long',
          label: 'Why is the designation coming off?',
          missing: 'a reason',
          ...limitsOf(IPC.supportVoidDesignation, 'reason'),
        },
      ],
      confirm: 'Take the designation off',
      run: ({ why }) => invokeMain(IPC.supportVoidDesignation, { designationId: id, reason: why.trim() }),
    });

  return (
    <section className="card plan">
      <h2>Designations</h2>
      {designations.length === 0 && <p>None on file.</p>}
      <ul className="rows wordy">
        {designations.map((designation) => (
          <RecordRow
            key={designation.id}
            about={<DesignationLine {...designation} />}
            instead={
              correcting.has(designation) && (
                <CorrectDesignation
                  {...plan}
                  stored={designation}
                  onClose={() => correcting.close(designation)}
                />
              )
            }
          >
            <button
              type="button"
              className="btn in-row"
              aria-label={`Correct the ${describeDesignation(designation)} designation…`}
              onClick={() => correcting.open(designation)}
            >
              Correct…
            </button>
            <button type="button" className="btn in-row" onClick={() => remove(designation)}>
              Remove…
            </button>
          </RecordRow>
        ))}
      </ul>
      <AddDesignation {...plan} />
    </section>
  );
}

function DesignationLine(designation: SupportDesignation) {
  const { caseManager, provider, reviewDate, renewalDate } = designation;
  return (
    <>
      <span className="tag">{describeDesignation(designation)}</span>{' '}
      {caseManager && `case manager ${caseManager} · `}
      {provider && `${provider} · `}
      {reviewDate ? `review ${reviewDate}` : <span className="hint">no review date</span>}
      {renewalDate && ` · renewal ${renewalDate}`}
    </>
  );
}

const CORRECTABLE = ['caseManager', 'provider', 'reviewDate', 'renewalDate'] as const;

function CorrectDesignation({
  stored,
  onClose,
  actions,
}: SupportPlan & { stored: SupportDesignation; onClose: () => void }) {
  const { press, answerFor, busy } = useOwnPress(actions);
  const { draft, field } = useDraft(`designation-${stored.id}`, {
    caseManager: stored.caseManager ?? '',
    provider: stored.provider ?? '',
    reviewDate: stored.reviewDate ?? '',
    renewalDate: stored.renewalDate ?? '',
  });
  const save = async () => {
    const changes = CORRECTABLE.map((name) => [name, draft[name].trim() || null] as const).filter(
      ([name, value]) => value !== stored[name],
    );
    if (changes.length === 0) return onClose();
    const saved = await press('save', () =>
      invokeMain(IPC.supportUpdateDesignation, {
        designationId: stored.id,
        ...Object.fromEntries(changes),
      }),
    );
    if (saved) onClose();
  };

  return (
    <EntryForm
      inCard
      confirm="Save the designation"
      busy={busy('save')}
      afterPress={answerFor('save')}
      onSubmit={save}
      opened={{
        label: `Correcting the ${describeDesignation(stored)} designation`,
        startAt: field('caseManager').id,
        leave: 'Keep this designation',
        onLeave: onClose,
      }}
    >
      <p>
        <span className="tag">{describeDesignation(stored)}</span> A designation is a setting rather than a
        record of a day — correcting it changes what is true, and does not append a history entry.{' '}
        <b>The review date becomes a reminder</b>, so one typed a year out means the prompt to hold the review
        arrives a year late.
      </p>
      <div className="field-row">
        <TextField
          label="Case manager"
          {...field('caseManager')}
          {...limitsOf(IPC.supportAddDesignation, 'caseManager')}
        />
        <TextField
          label="Provider"
          {...field('provider')}
          {...limitsOf(IPC.supportAddDesignation, 'provider')}
        />
        <DateField label="Review date" {...field('reviewDate')} />
        <DateField label="Renewal date" {...field('renewalDate')} />
      </div>
    </EntryForm>
  );
}

const NEW_DESIGNATION = {
  kind: '' as DesignationKind | '',
  tier: '',
  label: '',
  caseManager: '',
  provider: '',
  reviewDate: '',
  renewalDate: '',
};

function AddDesignation({ studentId, yearId, actions: { press, answerFor, busy } }: SupportPlan) {
  const { draft, field, emptied } = useDraft('designation', NEW_DESIGNATION);
  const { kind, tier, ...typed } = draft;

  const refusal = (): FormRefusal | null => {
    if (!yearId)
      return {
        sentence:
          'A designation is recorded against a school year, and there is not one yet. Add it on the Year & classes screen.',
      };
    if (!kind)
      return {
        sentence:
          'Say which kind of designation this is — an IEP, a 504 and an RTI tier are not interchangeable, and this one prints on the child’s support card.',
        focus: field('kind').id,
      };
    return kind === 'rti' && !tier ? { sentence: 'Say which RTI tier.', focus: field('tier').id } : null;
  };
  const add = () => {
    if (!yearId || !kind) return;
    const rtiTier = RTI_TIERS.find((each) => kind === 'rti' && each === Number(tier));
    return press('add designation', () =>
      invokeMain(IPC.supportAddDesignation, {
        studentId,
        yearId,
        kind,
        ...(rtiTier && { rtiTier }),
        ...omitEmpty(typed),
      }),
    );
  };

  return (
    <EntryForm
      inCard
      refusal={refusal()}
      waitsForPress
      confirm="Add designation"
      busy={busy('add designation')}
      afterPress={answerFor('add designation')}
      onSubmit={add}
      next={emptied()}
    >
      <div className="field-row">
        <ChoiceField label="Kind" choose={CHOOSE} options={KINDS} {...field('kind')} />
        {kind === 'rti' && (
          <ChoiceField
            label="Tier"
            choose="— which tier? —"
            options={wordOptions(RTI_TIERS.map(String))}
            {...field('tier')}
          />
        )}
        {(kind === 'other' || kind === 'ell') && (
          <TextField
            label="Label"
            required={kind === 'other' && 'Say what this designation is called.'}
            {...field('label')}
            {...limitsOf(IPC.supportAddDesignation, 'label')}
          />
        )}
        <TextField
          label="Case manager"
          {...field('caseManager')}
          {...limitsOf(IPC.supportAddDesignation, 'caseManager')}
        />
        <TextField
          label="Provider"
          {...field('provider')}
          {...limitsOf(IPC.supportAddDesignation, 'provider')}
        />
        <DateField label="Review" {...field('reviewDate')} />
        <DateField label="Renewal" {...field('renewalDate')} />
      </div>
    </EntryForm>
  );
}
