import { IPC } from '#shared/ipc/channels';
import type { InterruptionCategory, Interruption as Running } from '#shared/live/replies';
import { ReasonedButton, ReasonLineToolbar } from '../common/buttons';
import { Chips } from '../common/chips';
import { invokeMain } from '../common/client';
import { useToday } from '../common/minute';
import type { Press } from '../common/press';

interface InterruptionProps {
  yearId: string;
  sectionId: string | null;
  running: Running | null | undefined;
  categories: readonly InterruptionCategory[];
  answers: Press;
  reload: () => Promise<void>;
}

/** Needs two taps: one when the lesson is interrupted, and one that says what it was. */
export function Interruption({ yearId, sectionId, running, categories, answers, reload }: InterruptionProps) {
  const { press, answerFor, busy } = answers;
  const today = useToday();
  const [day, time] = running?.startedAt.split('T') ?? [];
  const begin = () =>
    press('interruption', async () => {
      await invokeMain(IPC.liveStartInterruption, { yearId, sectionId });
      await reload();
    });
  const file = (interruptionId: string, categoryId: string) =>
    press(categoryId, async () => {
      await invokeMain(IPC.liveEndInterruption, { interruptionId, categoryId });
      await reload();
      return day === today
        ? 'Interruption filed.'
        : `Interruption filed with 0 minutes, since it was left running on ${day}. Say on the Lost time screen how long it was.`;
    });

  return (
    <section className="card interruption" aria-label="Interruption">
      {running ? (
        <ReasonLineToolbar>
          <h2>
            Interruption running since {day !== today && `${day}, `}
            {time?.slice(0, 5)}.
          </h2>
          <p className="hint">Tap what it was — that files it.</p>
          <Chips
            label="What was it?"
            chips={categories.map(({ id, name }) => ({ value: id, label: name }))}
            onPress={(categoryId) => file(running.id, categoryId)}
            busy={categories.some(({ id }) => busy(id))}
            also={(categoryId) => ({ afterPress: answerFor(categoryId) })}
          />
        </ReasonLineToolbar>
      ) : (
        <ReasonedButton
          className="btn main large"
          reason={null}
          busy={busy('interruption')}
          afterPress={answerFor('interruption')}
          onClick={begin}
        >
          Interruption
        </ReasonedButton>
      )}
    </section>
  );
}
