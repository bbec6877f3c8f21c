import {
  CONTACT_METHODS,
  CONTACT_TOPICS,
  type ContactMethod,
  type ContactTone,
  type ContactTopic,
} from '#shared/family/kinds';
import type { AdultRecord, ContactEntry, PickupView } from '#shared/family/replies';
import { IPC } from '#shared/ipc/channels';
import { todayIso } from '#shared/time';
import { ignoreEnter } from '../common/checked-form';
import { Chips } from '../common/chips';
import { invokeMain } from '../common/client';
import { useDraft } from '../common/draft';
import { EmptyState } from '../common/empty-state';
import { EntryForm } from '../common/entry-form';
import { CHOOSE, ChoiceField, LongTextField, wordOptions } from '../common/fields';
import { limitsOf } from '../common/limits';
import { stillNeeds } from '../common/missing-fields';
import { TickGroup } from '../common/tick-group';
import type { FamilyCard } from './card';
import { ContactRow } from './contact-entry';
import { NameAndBan } from './name-and-ban';

interface ContactLogProps extends Omit<FamilyCard, 'removals'> {
  yearId: string | undefined;
  adults: AdultRecord[];
  bans: PickupView['bans'];
  entries: ContactEntry[];
}

/** What was said to the family about this child, and what they said. */
export function ContactLog({ entries, ...log }: ContactLogProps) {
  return (
    <section className="card log">
      <h2>Contact log</h2>
      <LogContact {...log} />
      {entries.length === 0 && (
        <EmptyState
          kind="allClear"
          message="No contact recorded yet."
          detail="Calls and notes home appear here, newest first. Only an entry with a summary counts as contact."
        />
      )}
      <ul className="rows wordy">
        {entries.map((entry) => (
          <ContactRow key={entry.id} entry={entry} ask={log.ask} />
        ))}
      </ul>
    </section>
  );
}

const DIRECTIONS: { value: 'out' | 'in'; label: string }[] = [
  { value: 'out', label: 'I contacted them' },
  { value: 'in', label: 'They contacted me' },
];

const TONES: { value: ContactTone; label: string }[] = [
  { value: 'positive', label: 'Positive' },
  { value: 'neutral', label: 'Neutral' },
  { value: 'concern', label: 'Concern' },
];

const NEW_CONTACT = {
  method: '' as ContactMethod | '',
  direction: '' as 'out' | 'in' | '',
  tone: '' as ContactTone | '',
  recipientIds: [] as string[],
  topics: [] as ContactTopic[],
  summary: '',
};

/** The id of the first field for a new contact. */
export const FIRST_OF_CONTACT = 'contact-method';

function LogContact({
  studentId,
  yearId,
  adults,
  bans,
  actions: { press, answerFor, busy },
}: Omit<ContactLogProps, 'entries'>) {
  const { draft, field, change, emptied } = useDraft('contact', NEW_CONTACT);
  const { method, direction, tone, recipientIds, topics, summary } = draft;
  const log = () => {
    if (!yearId || !method || !direction || !tone) return;
    return press('log', () =>
      invokeMain(IPC.familyLogContact, {
        yearId,
        studentIds: [studentId],
        method,
        direction,
        tone,
        perStudent: {
          [studentId]: {
            summary: summary.trim(),
            ...(topics.length > 0 && { topics }),
            ...(recipientIds.length > 0 && { recipientIds }),
          },
        },
      }),
    );
  };
  const toggle = (topic: ContactTopic) =>
    change({ topics: topics.includes(topic) ? topics.filter((each) => each !== topic) : [...topics, topic] });

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it hears the keys of the form inside it.
    <div onKeyDown={ignoreEnter}>
      <EntryForm
        inCard
        refusal={
          yearId
            ? stillNeeds('This contact', [
                { missing: !method, words: 'how it happened', field: field('method').id },
                { missing: !direction, words: 'which way round it was', field: field('direction').id },
                { missing: !tone, words: 'how it went', field: field('tone').id },
                {
                  missing: !summary.trim(),
                  words: 'a sentence about what was said',
                  field: field('summary').id,
                },
              ])
            : {
                sentence:
                  'A contact is filed against a school year, and there is not one yet. Add it on the Year & classes screen.',
              }
        }
        waitsForPress
        confirm="Log it (Ctrl+Enter)"
        busy={busy('log')}
        afterPress={answerFor('log')}
        onSubmit={log}
        next={emptied()}
      >
        <div className="field-row">
          <ChoiceField
            label="How"
            choose={CHOOSE}
            options={wordOptions(CONTACT_METHODS)}
            {...field('method')}
          />
          <ChoiceField label="Direction" choose={CHOOSE} options={DIRECTIONS} {...field('direction')} />
          <ChoiceField label="Tone" choose={CHOOSE} options={TONES} {...field('tone')} />
        </div>
        {adults.length > 0 && (
          <TickGroup
            label="Spoke to"
            options={adults.map((adult) => ({
              value: adult.id,
              label: <NameAndBan adult={adult} bans={bans} date={todayIso()} />,
            }))}
            {...field('recipientIds')}
          />
        )}
        <Chips
          label="Topics"
          chips={wordOptions(CONTACT_TOPICS)}
          onPress={toggle}
          also={(topic) => ({ 'aria-pressed': topics.includes(topic) })}
        />
        <LongTextField
          label="What was said"
          hint="Example: rang about the reading homework; mum will check it nightly."
          {...field('summary')}
          longest={limitsOf(IPC.familyCorrectContact, 'summary').longest}
        />
      </EntryForm>
    </div>
  );
}
