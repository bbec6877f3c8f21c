import { IPC } from '#shared/ipc/channels';
import { ACCOMMODATION_CATEGORIES, type AccommodationCategory } from '#shared/support/kinds';
import type { Accommodation } from '#shared/support/replies';
import { effectiveOn, todayIso } from '#shared/time';
import { RefusalHint } from '../common/buttons';
import { invokeMain } from '../common/client';
import { omitEmpty, useDraft } from '../common/draft';
import { EntryForm } from '../common/entry-form';
import { CHOOSE, CheckField, ChoiceField, DateField, TextField, wordOptions } from '../common/fields';
import { limitsOf } from '../common/limits';
import { stillNeeds } from '../common/missing-fields';
import { useOptimisticChoice } from '../common/optimistic-choice';
import { RecordRow } from '../common/record-row';
import type { SupportPlan } from './plan';

const FOR_SUBS = 'On the sub’s list';

export function Accommodations({
  accommodations,
  ...plan
}: SupportPlan & { accommodations: Accommodation[] }) {
  return (
    <section className="card plan">
      <h2>Accommodations</h2>
      <p className="hint">
        “{FOR_SUBS}” is per accommodation and starts off. A substitute sees only the ones ticked here, and
        only while they are in force.
      </p>
      {accommodations.length === 0 && <p>None on file.</p>}
      <ul className="rows wordy">
        {accommodations.map((accommodation) => (
          <AccommodationRow key={accommodation.id} {...plan} accommodation={accommodation} />
        ))}
      </ul>
      <AddAccommodation {...plan} />
    </section>
  );
}

function AccommodationRow({ accommodation, actions, ask }: SupportPlan & { accommodation: Accommodation }) {
  const { id: accommodationId, category, detail, from, until } = accommodation;
  const { justChosen, show } = useOptimisticChoice<Pick<Accommodation, 'includeForSubs'>>();
  const { includeForSubs: forSubs } = { ...accommodation, ...justChosen };
  const mark = (includeForSubs: boolean) => {
    const marked = actions.press(accommodationId, () =>
      invokeMain(IPC.supportUpdateAccommodation, { accommodationId, includeForSubs }),
    );
    void show({ includeForSubs }, marked);
  };
  const remove = () =>
    ask({
      aria: 'Removing an accommodation',
      title: 'Take this accommodation off',
      keeps:
        'It stays in the record with your reason beside it, and stops printing on the support card and in the substitute’s pages.',
      fields: [
        {
          id: 'why',
          kind: 'long',
          label: 'Why is the accommodation coming off?',
          missing: 'a reason',
          ...limitsOf(IPC.supportVoidAccommodation, 'reason'),
        },
      ],
      confirm: 'Take the accommodation off',
      run: ({ why }) => invokeMain(IPC.supportVoidAccommodation, { accommodationId, reason: why.trim() }),
    });

  return (
    <RecordRow
      about={
        <>
          <span className="tag">{category}</span> {detail}{' '}
          <span className="hint dates">
            {from} → {until ?? 'open'}
            {!effectiveOn(accommodation, todayIso()) && ' · not in force today'}
          </span>
          <RefusalHint sentence={actions.answerFor(accommodationId)} />
        </>
      }
    >
      <CheckField label={FOR_SUBS} checked={forSubs} onChange={mark} />
      <button type="button" className="btn in-row" onClick={remove}>
        Remove…
      </button>
    </RecordRow>
  );
}

/**
 * The form gets these values after an accommodation is added. The From date is not among them: it stays for the next one.
 */
const CLEARED = { category: '' as AccommodationCategory | '', detail: '', until: '', forSubs: false };

function AddAccommodation({ studentId, actions: { press, answerFor, busy } }: SupportPlan) {
  const { draft, field, emptied } = useDraft('accommodation', { ...CLEARED, from: todayIso() });
  const { category, detail, from, until, forSubs } = draft;
  const add = () => {
    if (!category) return;
    return press('add accommodation', () =>
      invokeMain(IPC.supportAddAccommodation, {
        studentId,
        category,
        detail: detail.trim(),
        from,
        ...omitEmpty({ until }),
        ...(forSubs && { includeForSubs: true }),
      }),
    );
  };

  return (
    <EntryForm
      inCard
      refusal={stillNeeds('This accommodation', [
        { missing: !category, words: 'a category', field: field('category').id },
        { missing: !detail.trim(), words: 'the detail — what it actually is', field: field('detail').id },
      ])}
      waitsForPress
      confirm="Add accommodation"
      busy={busy('add accommodation')}
      afterPress={answerFor('add accommodation')}
      onSubmit={add}
      next={emptied(CLEARED)}
    >
      <div className="field-row">
        <ChoiceField
          label="Category"
          choose={CHOOSE}
          options={wordOptions(ACCOMMODATION_CATEGORIES)}
          {...field('category')}
        />
        <TextField
          label="Detail"
          className="long"
          {...field('detail')}
          {...limitsOf(IPC.supportAddAccommodation, 'detail')}
        />
        <DateField label="From" required {...field('from')} />
        <DateField label="Until (exclusive)" after={field('from').id} {...field('until')} />
        <CheckField label={FOR_SUBS} checked={forSubs} onChange={field('forSubs').onChange} />
      </div>
    </EntryForm>
  );
}
