import type { NowNextResult } from '#shared/schedule/day';
import { ReasonedButton } from '../common/buttons';

interface NowNextProps {
  /** Undefined if there is no class, or while its timetable is loading. */
  nowNext: NowNextResult | undefined;
  arriving: boolean;
  afterPress: string | null;
  onProject: () => void;
}

export function NowNext({ nowNext, arriving, afterPress, onProject }: NowNextProps) {
  return (
    <section className="card">
      <h2>Now / Next</h2>
      <div className="now-next">
        {nowNext && <InWords {...nowNext} />}
        {!nowNext && !arriving && <p className="hint">No schedule for today.</p>}
      </div>
      <ReasonedButton reason={null} afterPress={afterPress} onClick={onProject}>
        Project Now / Next
      </ReasonedButton>
    </section>
  );
}

function InWords({ now, next, minutesLeftInNow, minutesUntilNext }: NowNextResult) {
  return (
    <>
      <p>
        <b>Now:</b> {now?.label ?? 'Nothing scheduled'}
        {minutesLeftInNow ? <small> · {minutesLeftInNow} min left</small> : null}
      </p>
      <p>
        <b>Next:</b> {next?.label ?? 'Nothing else today'}
        {next && <small> · in {minutesUntilNext} min</small>}
      </p>
    </>
  );
}
