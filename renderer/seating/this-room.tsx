import { useState } from 'react';
import { IPC } from '#shared/ipc/channels';
import type { LayoutRecord, LayoutRetirePreview } from '#shared/seating/replies';
import { ReasonedButton, ReasonLineToolbar } from '../common/buttons';
import { CheckedForm, SendButton } from '../common/checked-form';
import { invokeMain } from '../common/client';
import { Consequence } from '../common/consequence';
import { KEEPS_WORDS, useDraft } from '../common/draft';
import { EntryForm } from '../common/entry-form';
import { TextField } from '../common/fields';
import { limitsOf } from '../common/limits';
import { Notice } from '../common/notice';
import { usePress } from '../common/press';

interface ThisRoomProps {
  layout: LayoutRecord;
  date: string;
  reload: () => Promise<void>;
}

/** Renames a layout, retires it, or puts it back in use. */
export function ThisRoom({ layout, date, reload }: ThisRoomProps) {
  const { id: layoutId, name } = layout;
  const { draft, field } = useDraft('se', { rename: name });
  const typed = draft.rename;
  const [retiring, setRetiring] = useState<LayoutRetirePreview | null>(null);
  const { press, answerFor, busy } = usePress<'rename' | 'look' | 'active'>();

  const refusal = () => {
    if (!typed.trim()) return 'Type the new name above and this will rename it.';
    return typed.trim() === name ? 'That is already what it is called.' : null;
  };
  const sentence = refusal();
  const rename = () =>
    press('rename', async () => {
      await invokeMain(IPC.seatingRenameLayout, { layoutId, name: typed.trim() });
      setRetiring(null);
      await reload();
    });
  const look = () =>
    press('look', async () => {
      const { consequence } = await invokeMain(IPC.seatingPreviewRetireLayout, { layoutId, asOf: date });
      setRetiring(consequence);
    });
  const setActive = (active: boolean) =>
    press('active', async () => {
      await invokeMain(IPC.seatingSetLayoutActive, { layoutId, active });
      setRetiring(null);
      await reload();
    });

  return (
    <fieldset className="this-room" aria-label="This room">
      <CheckedForm
        refusal={sentence ? { sentence, focus: field('rename').id } : null}
        busy={busy('rename')}
        afterPress={answerFor('rename')}
        onSend={rename}
        next={KEEPS_WORDS}
      >
        <ReasonLineToolbar className="strip">
          <TextField
            label="Its name"
            inline
            hint={
              typed === name
                ? undefined
                : 'This name changes everywhere this layout appears, including charts already applied. A different room is a different layout.'
            }
            {...limitsOf(IPC.seatingRenameLayout, 'name')}
            {...field('rename')}
          />
          <SendButton className="btn" waitsForPress busy={busy('rename')} afterPress={answerFor('rename')}>
            Rename this layout
          </SendButton>
          {layout.active ? (
            <ReasonedButton
              id="se-retire"
              reason={null}
              busy={busy('look')}
              afterPress={answerFor('look')}
              onClick={look}
            >
              Retire this layout…
            </ReasonedButton>
          ) : (
            <ReasonedButton
              id="se-retire"
              reason={null}
              busy={busy('active')}
              afterPress={answerFor('active')}
              onClick={() => setActive(true)}
            >
              Put it back in use
            </ReasonedButton>
          )}
        </ReasonLineToolbar>
      </CheckedForm>
      {retiring && (
        <EntryForm
          opened={{
            startAt: 'se-retire-keeps',
            leave: 'Keep using it',
            onLeave: () => setRetiring(null),
            label: `Retiring ${name}`,
          }}
          confirm="Retire it"
          busy={busy('active')}
          afterPress={answerFor('active')}
          onSubmit={() => setActive(false)}
        >
          <Consequence id="se-retire-keeps" keeps={retiring.keeps} />
          {retiring.charts.length > 0 && (
            <ul className="rows">
              {retiring.charts.map((chart, place) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: two charts can begin on one day, and nothing here moves
                <li key={place}>
                  {chart.name ?? 'Unnamed chart'} · {chart.fromDate} → {chart.untilDate ?? 'now'}
                </li>
              ))}
            </ul>
          )}
          <Consequence changes={retiring.changes} />
        </EntryForm>
      )}
      {!layout.active && !retiring && (
        <Notice>
          “{name}” is retired: it is not offered for a new chart. Every chart drawn on it still opens, and the
          class can still be sitting on it.
        </Notice>
      )}
    </fieldset>
  );
}
