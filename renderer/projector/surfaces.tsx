/* biome-ignore-all lint/suspicious/noArrayIndexKey: no id goes on the wall, and two children can go by one name. */
import { FACE_SIGNS, formatClock } from '#shared/live/timer';
import { type Fields, fields, figure, list, words } from './unchecked-values';
import { Wall } from './wall';

interface SurfaceProps {
  frame: Fields;
}

const FACES = new Map<string, string>(Object.entries(FACE_SIGNS));

/** The disc never disappears completely. */
const SMALLEST_DISC = 0.04;

export function TimerSurface({ frame }: SurfaceProps) {
  const label = words(frame.label);
  const fraction = figure(frame.fraction);
  const finished = fraction <= 0 && frame.mode === 'countdown';
  const stopwatch = frame.mode === 'stopwatch';
  return (
    <Wall look={finished ? 'centred finished' : 'centred'}>
      {label && <h1>{label}</h1>}
      {frame.visual === 'disc' && !stopwatch ? (
        <div className="wall-disc">
          <div style={{ scale: Math.max(SMALLEST_DISC, fraction) }} />
          <span aria-hidden="true">{FACES.get(words(frame.face) || 'plenty')}</span>
        </div>
      ) : (
        <>
          <p className="wall-clock">{words(frame.clock) || formatClock(figure(frame.remainingMs))}</p>
          {!stopwatch && (
            <div className="wall-bar">
              <span style={{ width: `${(1 - fraction) * 100}%` }} />
            </div>
          )}
        </>
      )}
      {stopwatch && <p className="wall-foot">Stopwatch</p>}
    </Wall>
  );
}

export function NowNextSurface({ frame }: SurfaceProps) {
  const [now, next] = [fields(frame.now), fields(frame.next)];
  return (
    <Wall look="centred now-next">
      <section>
        <h2>Now</h2>
        <p className="wall-label">{words(now.label) || 'Nothing scheduled'}</p>
        {words(now.end) && <p>until {words(now.end)}</p>}
      </section>
      <section>
        <h2>Next</h2>
        <p className="wall-label">{words(next.label) || 'Nothing else today'}</p>
        {words(next.start) && <p>at {words(next.start)}</p>}
      </section>
    </Wall>
  );
}

export function RotationBoardSurface({ frame }: SurfaceProps) {
  const clock = words(frame.clock);
  const waiting = list(frame.waiting).map((group) => words(fields(group).groupLabel));
  return (
    <Wall look="board">
      <header>
        <h1>{words(frame.title) || 'Stations'}</h1>
        {clock && <p className="wall-board-clock">{clock}</p>}
      </header>
      <div className="wall-columns">
        {list(frame.cells)
          .map(fields)
          .map(({ stationName, groupLabel, names }, place) => (
            <section key={place}>
              <h2>{words(stationName)}</h2>
              <p className="wall-group">{words(groupLabel) || '—'}</p>
              {words(groupLabel) && <Names names={names} />}
            </section>
          ))}
      </div>
      {waiting.length > 0 && <p>Waiting: {waiting.join(' · ')}</p>}
    </Wall>
  );
}

/** Shows the groups, or the job board. */
export function ColumnsSurface({ frame }: SurfaceProps) {
  const subtitle = words(frame.subtitle);
  return (
    <Wall look="board">
      <header>
        <hgroup>
          <h1>{words(frame.title)}</h1>
          {subtitle && <p>{subtitle}</p>}
        </hgroup>
      </header>
      <div className="wall-columns">
        {list(frame.columns)
          .map(fields)
          .map(({ label, names }, place) => (
            <section key={place}>
              <h2>{words(label)}</h2>
              <Names names={names} />
            </section>
          ))}
      </div>
    </Wall>
  );
}

function Names({ names }: { names: unknown }) {
  return (
    <ul>
      {list(names).map((name, place) => (
        <li key={place}>{words(name)}</li>
      ))}
    </ul>
  );
}

export function PickerSurface({ frame }: SurfaceProps) {
  const count = words(frame.count);
  return (
    <Wall look="centred">
      <h1>{words(frame.title) || 'Pick a student'}</h1>
      <p className="wall-name">{words(frame.name) || '…'}</p>
      {count && (
        <p>
          {count} of {words(frame.total)}
        </p>
      )}
    </Wall>
  );
}
