import { IPC } from '#shared/ipc/channels';
import type { Station } from '#shared/live/replies';
import { useAutosave } from '../common/autosave';
import { ReasonedButton, RefusalHint } from '../common/buttons';
import { invokeMain } from '../common/client';
import { Disclosure } from '../common/disclosure';
import { limitsOf } from '../common/limits';
import { StatusLine } from '../common/notice';
import { usePress } from '../common/press';
import { RecordRow } from '../common/record-row';

interface StationsProps {
  stations: readonly Station[];
  reload: () => Promise<void>;
}

export function Stations({ stations, reload }: StationsProps) {
  const { press, answerFor, busy, outcome } = usePress(reload);
  const update = (where: string, stationId: string, changes: { name?: string; active?: boolean }) =>
    press(where, async () => {
      await invokeMain(IPC.liveUpdateStation, { stationId, ...changes });
      return 'Station updated.';
    });
  return (
    <Disclosure title="Stations">
      <p className="hint">
        The places the class rotates through. Correcting a name here changes it everywhere the board has ever
        shown it — the name is a label, not the station.
      </p>
      <ul className="rows">
        {stations.map(({ id, name, active }) => (
          <RecordRow
            key={id}
            about={
              <StationName
                name={name}
                refusal={answerFor(`name ${id}`)}
                onRename={(typed) => update(`name ${id}`, id, { name: typed })}
              />
            }
          >
            {!active && <span className="hint">not in the rotation</span>}
            <ReasonedButton
              className="link"
              aria-label={
                active
                  ? `Take the ${name} station out of the rotation`
                  : `Put the ${name} station back in the rotation`
              }
              reason={null}
              busy={busy(id)}
              afterPress={answerFor(id)}
              onClick={() => update(id, id, { active: !active })}
            >
              {active ? 'take out' : 'put it back'}
            </ReasonedButton>
          </RecordRow>
        ))}
      </ul>
      <StatusLine kind="done" sentence={outcome} />
    </Disclosure>
  );
}

interface StationNameProps {
  name: string;
  refusal: string | null;
  /** Resolves to true if the station has the new name now. */
  onRename: (name: string) => Promise<boolean>;
}

/** The name is saved with Enter, or when the field loses the focus. A refused name stays in the field. */
function StationName({ name, refusal, onRename }: StationNameProps) {
  const { attributes } = useAutosave({
    stored: name,
    keep: async (typed, _fault, putBack) => {
      const wanted = typed.trim();
      return wanted && wanted !== name ? onRename(wanted) : putBack();
    },
  });
  return (
    <>
      <input
        {...attributes}
        aria-label={`Name of the ${name} station`}
        maxLength={limitsOf(IPC.liveUpdateStation, 'name').longest}
        onKeyDown={(event) => event.key === 'Enter' && attributes.onBlur()}
      />
      <RefusalHint sentence={refusal} />
    </>
  );
}
