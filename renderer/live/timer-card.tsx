import { useState } from 'react';
import { IPC } from '#shared/ipc/channels';
import { presetFault } from '#shared/live/limits';
import type { TimerPreset } from '#shared/live/replies';
import { counted } from '#shared/text/sentence';
import type { GradeProfile } from '#shared/year/classes';
import { useAskPanel } from '../common/ask-panel';
import { ReasonedButton, ReasonLineToolbar } from '../common/buttons';
import { invokeMain } from '../common/client';
import { limitsOf } from '../common/limits';
import { CountField } from '../common/number-fields';
import type { Press } from '../common/press';
import type { TimerHandle } from './timer';
import { TimerFace } from './timer-face';

interface TimerCardProps {
  timer: TimerHandle;
  profile: GradeProfile;
  sectionId: string | null;
  presets: readonly TimerPreset[];
  reloadPresets: () => Promise<void>;
  answers: Press;
  onProject: () => void;
}

export function TimerCard({
  timer,
  profile,
  sectionId,
  presets,
  reloadPresets,
  answers,
  onProject,
}: TimerCardProps) {
  const [minutes, setMinutes] = useState(5);
  const seconds = Math.round(minutes * 60);
  const { ask, panel } = useAskPanel(reloadPresets);

  const keep = () =>
    ask({
      aria: 'Naming a timer preset',
      title: `Keep ${counted(minutes, 'minute', 'minutes')} as a button`,
      changes: ['It joins the row of preset times for this class, and starts the timer in one press.'],
      fields: [
        {
          id: 'preset-name',
          label: 'What do you call this one?',
          missing: 'a name',
          example: 'Clean-up',
          ...limitsOf(IPC.liveSavePreset, 'name'),
        },
      ],
      confirm: 'Keep this preset',
      run: async (typed) => {
        const fault = presetFault(seconds);
        if (fault) throw new Error(fault);
        await invokeMain(IPC.liveSavePreset, { name: typed['preset-name'].trim(), seconds, sectionId });
      },
    });
  const remove = ({ id, name }: TimerPreset) =>
    answers.press(id, async () => {
      await invokeMain(IPC.liveRemovePreset, { presetId: id });
      await reloadPresets();
      return `“${name}” is off the timer.`;
    });

  return (
    <section className="card timer">
      <h2>Timer</h2>
      <TimerFace timer={timer} profile={profile} />
      <ReasonLineToolbar className="controls">
        <form
          className="toolbar"
          noValidate
          onSubmit={(event) => {
            event.preventDefault();
            timer.startTimer(seconds, `${minutes} min`);
          }}
        >
          <CountField
            id="timer-minutes"
            label="Minutes"
            inline
            max={180}
            value={minutes}
            onChange={setMinutes}
          />
          <button type="submit" className="btn">
            Start
          </button>
          <button type="button" className="btn" onClick={keep}>
            Save as preset…
          </button>
          <button type="button" className="btn" onClick={() => timer.startStopwatch('Stopwatch')}>
            Stopwatch
          </button>
        </form>
        <div className="toolbar">
          <button type="button" className="btn" onClick={timer.toggle}>
            {timer.state.running ? 'Pause' : 'Resume'}
          </button>
          <button type="button" className="btn" onClick={timer.resetTimer}>
            Reset
          </button>
          <ReasonedButton
            className="btn main"
            reason={null}
            afterPress={answers.answerFor('timer')}
            onClick={onProject}
          >
            Project the timer
          </ReasonedButton>
        </div>
        {/* The presets are last: each class has its own, and they would move everything below them. */}
        <div className="toolbar">
          {presets.map((preset) => (
            <span className="preset" key={preset.id}>
              <button type="button" onClick={() => timer.startTimer(preset.seconds, preset.name)}>
                {preset.name}
              </button>
              <ReasonedButton
                className=""
                aria-label={`Remove the ${preset.name} preset`}
                reason={null}
                busy={answers.busy(preset.id)}
                afterPress={answers.answerFor(preset.id)}
                onClick={() => remove(preset)}
              >
                ×
              </ReasonedButton>
            </span>
          ))}
        </div>
      </ReasonLineToolbar>
      {panel}
    </section>
  );
}
