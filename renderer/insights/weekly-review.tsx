import type { InsightCard } from '#shared/insights/cards';
import type { SuppressedCard } from '#shared/insights/digest';
import type { WeeklyReviewResult } from '#shared/insights/replies';
import { ReasonedButton } from '../common/buttons';
import { EmptyState } from '../common/empty-state';
import { usePress } from '../common/press';
import { RecordRow } from '../common/record-row';
import { InsightCards, type Known } from './insight-card';
import { detectorName } from './words';

interface WeeklyReviewTabProps {
  review: WeeklyReviewResult;
  known: Known;
  onRestore: (key: string) => Promise<void>;
}

export function WeeklyReviewTab({ review, known, onRestore }: WeeklyReviewTabProps) {
  const { from, to, fresh, stillOpen, cleared, dismissed } = review;
  return (
    <>
      <p className="hint">
        {from} to {to}. Five minutes, once a week.
      </p>
      <InsightSection title="New this week" empty="Nothing new." cards={fresh} known={known} />
      <InsightSection title="Still open" empty="Nothing carried over." cards={stillOpen} known={known} />
      <section className="card">
        <h2>Cleared</h2>
        {cleared.length === 0 && <EmptyState kind="allClear" message="Nothing cleared this week." />}
        <ul className="rows">
          {cleared.map(({ key, studentId, detector, lastSeenOn }) => (
            <li key={key}>
              <p>
                {known.students.get(studentId) ?? 'A student'} — {detectorName(detector)} no longer fires
              </p>
              <span className="hint">last seen {lastSeenOn}</span>
            </li>
          ))}
        </ul>
      </section>
      <section className="card">
        <h2>Put away</h2>
        {dismissed.length === 0 && <EmptyState kind="allClear" message="Nothing dismissed or snoozed." />}
        <ul className="rows">
          {dismissed.map((hidden) => (
            <PutAway
              key={hidden.card.key}
              {...hidden}
              studentName={known.students.get(hidden.card.studentId) ?? 'A student'}
              onRestore={onRestore}
            />
          ))}
        </ul>
      </section>
    </>
  );
}

interface InsightSectionProps {
  title: string;
  empty: string;
  cards: readonly InsightCard[];
  known: Known;
}

function InsightSection({ title, empty, cards, known }: InsightSectionProps) {
  return (
    <section className="card">
      <h2>{title}</h2>
      {cards.length === 0 ? <p>{empty}</p> : <InsightCards cards={cards} known={known} />}
    </section>
  );
}

interface PutAwayProps extends SuppressedCard {
  studentName: string;
  onRestore: (key: string) => Promise<void>;
}

function PutAway({ card, suppression, studentName, onRestore }: PutAwayProps) {
  const { press, busy, answerFor } = usePress<'restore'>();
  const headline = card.rules[0]?.headline ?? '';
  const { kind, until, reason } = suppression;
  return (
    <RecordRow
      about={
        <>
          <b>
            <bdi>{studentName}</bdi> — {headline}
          </b>
          <p className="hint">
            {kind === 'snoozed' ? `snoozed until ${until}` : 'dismissed'}
            {reason && ` — ${reason}`}
          </p>
        </>
      }
    >
      <ReasonedButton
        className="btn in-row"
        aria-label={`Bring back: ${studentName} — ${headline}`}
        reason={null}
        busy={busy()}
        afterPress={answerFor('restore')}
        onClick={() => press('restore', () => onRestore(card.key))}
      >
        Bring back
      </ReasonedButton>
    </RecordRow>
  );
}
