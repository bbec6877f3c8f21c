import type { OverrideEntry, SeatingRule, SeatingViolation } from '#shared/seating/replies';
import { ReasonedButton } from '../common/buttons';
import { Notice } from '../common/notice';
import type { Press } from '../common/press';
import { RecordRow } from '../common/record-row';

type Answers = Pick<Press, 'answerFor' | 'busy'>;

interface BrokenRulesProps extends Answers {
  violations: SeatingViolation[];
  onKeep: (rule: SeatingRule, where: string) => void;
}

export function BrokenRules({ violations, onKeep, answerFor, busy }: BrokenRulesProps) {
  if (violations.length === 0) return null;
  return (
    <Notice kind="warn">
      <b>This arrangement breaks {violations.length} rule(s).</b> You can keep it — just say so and it will
      not be flagged again on this chart.
      <ul className="rows broken-rules">
        {violations.map(({ rule, studentIds, message }) => {
          // Not the message as the key: if two children have the same name, two messages can be equal.
          const key = [rule.kind, ...studentIds].join(' ');
          return (
            <RecordRow key={key} about={message}>
              <ReasonedButton
                className="btn in-row"
                aria-label={`Keep it anyway: ${message}`}
                reason={null}
                busy={busy(key)}
                afterPress={answerFor(key)}
                onClick={() => onKeep(rule, key)}
              >
                Keep it anyway
              </ReasonedButton>
            </RecordRow>
          );
        })}
      </ul>
    </Notice>
  );
}

interface KeptRulesProps extends Answers {
  kept: OverrideEntry[];
  onFlagAgain: (overrideId: string, names: string) => void;
}

export function KeptRules({ kept, onFlagAgain, answerFor, busy }: KeptRulesProps) {
  if (kept.length === 0) return null;
  return (
    <section className="card" aria-label="Rules you kept anyway">
      <h2>Kept anyway on this chart:</h2>
      <ul className="rows">
        {kept.map(({ id, nameA, nameB, kind, note }) => {
          const names = nameB ? `${nameA} and ${nameB}` : nameA;
          return (
            <RecordRow key={id} about={[names, kind, note].filter(Boolean).join(' · ')}>
              <ReasonedButton
                className="link"
                aria-label={`Flag ${names} again`}
                reason={null}
                busy={busy(id)}
                afterPress={answerFor(id)}
                onClick={() => onFlagAgain(id, names)}
              >
                flag it again
              </ReasonedButton>
            </RecordRow>
          );
        })}
      </ul>
    </section>
  );
}
