import { useState } from 'react';
import { MEDICAL_KINDS, type MedicalKind } from '#shared/family/kinds';
import type { MedicalContact } from '#shared/family/replies';
import { IPC } from '#shared/ipc/channels';
import { invokeMain } from '../common/client';
import { useDraft } from '../common/draft';
import { EmptyState } from '../common/empty-state';
import { EntryForm } from '../common/entry-form';
import { CHOOSE, ChoiceField, TextField } from '../common/fields';
import { limitsOf } from '../common/limits';
import { stillNeeds } from '../common/missing-fields';
import { RecordRow } from '../common/record-row';
import type { FamilyCard } from './card';
import { type Removal, RemoveButton } from './removals';

const KIND_LABELS: Readonly<Record<MedicalKind, string>> = {
  doctor: 'Doctor',
  dentist: 'Dentist',
  insurance: 'Insurance',
  other: 'Other',
};
const KINDS = MEDICAL_KINDS.map((value) => ({ value, label: KIND_LABELS[value] }));

const NEW_CONTACT = { kind: '' as MedicalKind | '', name: '', phone: '', policyNumber: '' };

export function MedicalContacts({
  studentId,
  contacts,
  actions: { press, answerFor, busy },
  removals,
}: FamilyCard & { contacts: MedicalContact[] }) {
  const [open, setOpen] = useState(false);
  // The draft is held here and not in the form. So if the teacher closes the form by mistake, her text is still there when
  // she opens it again.
  const { draft, field, change, emptied } = useDraft('medical', NEW_CONTACT);
  const { kind, name, phone, policyNumber } = draft;
  const save = async () => {
    if (!kind) return;
    const saved = await press('save contact', () =>
      invokeMain(IPC.familySetMedical, {
        studentId,
        kind,
        name: name.trim(),
        phone: phone.trim() || null,
        policyNumber: policyNumber.trim() || null,
      }),
    );
    // By now, `press` has also loaded the contacts again. If the form closed earlier, the card would say that there are
    // none.
    if (!saved) return;
    change(NEW_CONTACT);
    setOpen(false);
  };

  return (
    <section className="card">
      <h2>Doctor, dentist and insurance</h2>
      {contacts.length === 0 && !open && (
        <EmptyState
          kind="not-set-up"
          message="No medical contacts recorded."
          whatItWillShow="The doctor, dentist and insurance details that print on the emergency roster the office keeps — the number somebody rings when a child is hurt."
          action={{ id: 'add-medical', label: 'Add a medical contact…', onClick: () => setOpen(true) }}
        />
      )}
      <ul className="rows wordy">
        {contacts.map((contact) => (
          <RecordRow
            key={contact.id}
            about={
              <>
                <span className="tag">{contact.kind}</span> <b>{contact.name}</b>
                {contact.phone && (
                  <>
                    {' · '}
                    <span className="unbroken">{contact.phone}</span>
                  </>
                )}
                {contact.policyNumber && ` · policy ${contact.policyNumber}`}
              </>
            }
          >
            <RemoveButton {...removals} removal={removalOf(contact)} />
          </RecordRow>
        ))}
      </ul>
      {open ? (
        <EntryForm
          inCard
          quiet
          refusal={stillNeeds('This contact', [
            { missing: !name.trim(), words: 'a name', field: field('name').id },
            { missing: !kind, words: 'what kind of contact it is', field: field('kind').id },
          ])}
          waitsForPress
          confirm="Save contact"
          busy={busy('save contact')}
          afterPress={answerFor('save contact')}
          onSubmit={save}
          opened={{
            label: 'A new medical contact',
            startAt: field('kind').id,
            leave: 'Discard this contact',
            onLeave: () => setOpen(false),
            begun: emptied().hasUnsentWords,
          }}
        >
          <div className="field-row">
            <ChoiceField label="Kind" choose={CHOOSE} options={KINDS} {...field('kind')} />
            <TextField
              label="Name"
              {...field('name')}
              longest={limitsOf(IPC.familySetMedical, 'name').longest}
            />
            <TextField label="Phone" {...field('phone')} {...limitsOf(IPC.familySetMedical, 'phone')} />
            <TextField
              label="Policy number"
              {...field('policyNumber')}
              {...limitsOf(IPC.familySetMedical, 'policyNumber')}
            />
          </div>
        </EntryForm>
      ) : (
        contacts.length > 0 && (
          <button type="button" className="btn after-rows" id="add-medical" onClick={() => setOpen(true)}>
            Add another medical contact…
          </button>
        )
      )}
    </section>
  );
}

const removalOf = ({ id, name }: MedicalContact): Removal => ({
  title: `Remove ${name}`,
  consequence: () => ({
    keeps: 'The contact stays on the record, marked removed, with the reason you give.',
    changes: ['It comes off the emergency roster the office keeps, the next time that roster is printed.'],
  }),
  reason: limitsOf(IPC.familyRemoveMedical, 'reason'),
  run: (reason) => invokeMain(IPC.familyRemoveMedical, { id, reason }),
});
