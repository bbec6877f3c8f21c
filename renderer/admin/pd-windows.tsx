import { formatHours, hoursWord, parseHours } from '#shared/admin/pd';
import type { PdWindow } from '#shared/admin/replies';
import { IPC } from '#shared/ipc/channels';
import { ReasonedButton } from '../common/buttons';
import { invokeMain } from '../common/client';
import { Disclosure } from '../common/disclosure';
import { useDraft } from '../common/draft';
import { EntryForm } from '../common/entry-form';
import { DateField, TextField } from '../common/fields';
import { limitsOf } from '../common/limits';
import { stillNeeds } from '../common/missing-fields';
import { usePress } from '../common/press';
import { RecordRow } from '../common/record-row';
import type { Changes } from './log-hours';

/** The periods in which a license or the district requires a number of hours. */
export function PdWindows({ windows, ...changes }: Changes & { windows: PdWindow[] }) {
  const { actions, onDone } = changes;
  return (
    <Disclosure title={`Licensure windows (${windows.length})`}>
      <AddWindow {...changes} />
      <ul className="rows">
        {windows.map(({ id: windowId, label, from, to, targetHundredths }) => (
          <RecordRow
            key={windowId}
            about={
              <>
                <b>{label}</b>
                <p className="hint">
                  {from} – {to} · {formatHours(targetHundredths)} {hoursWord(formatHours(targetHundredths))}
                </p>
              </>
            }
          >
            <ReasonedButton
              className="btn in-row"
              aria-label={`Remove ${label}`}
              reason={null}
              busy={actions.busy(windowId)}
              afterPress={actions.answerFor(windowId)}
              onClick={() =>
                actions.press(windowId, async () => {
                  await invokeMain(IPC.pdRemoveWindow, { windowId });
                  onDone('Window removed. Your logged hours are untouched.');
                })
              }
            >
              Remove
            </ReasonedButton>
          </RecordRow>
        ))}
      </ul>
    </Disclosure>
  );
}

/** Cleared after each window. The dates stay for the next one: another authority often asks for the same years. */
const CLEARED = { label: '', target: '' };

function AddWindow({ onDone, reload }: Changes) {
  const { press, busy, answerFor } = usePress(reload);
  const { draft, field, emptied } = useDraft('window', { ...CLEARED, from: '', to: '' });
  const { label, from, to, target } = draft;
  const targetHundredths = parseHours(target);
  const needs = stillNeeds('This window', [
    { missing: !label.trim(), words: 'a label', field: field('label').id },
    { missing: !from, words: 'the day it opens', field: field('from').id },
    { missing: !to, words: 'the day it closes', field: field('to').id },
    { missing: !target.trim(), words: 'a target number of hours', field: field('target').id },
  ]);
  const refusal =
    needs ??
    (targetHundredths
      ? null
      : { sentence: 'The target is a number of hours — 90 for ninety.', focus: field('target').id });
  const add = () =>
    press('add', async () => {
      if (!targetHundredths) return;
      await invokeMain(IPC.pdCreateWindow, { label, from, to, targetHundredths });
      onDone('Window added.');
    });
  return (
    <EntryForm
      inCard
      refusal={refusal}
      waitsForPress
      confirm="Add window"
      busy={busy('add')}
      afterPress={answerFor('add')}
      onSubmit={add}
      next={emptied(CLEARED)}
    >
      <div className="field-row">
        <TextField
          label="Label"
          hint="Example: 90 hrs by June 2028"
          {...field('label')}
          {...limitsOf(IPC.pdCreateWindow, 'label')}
        />
        <DateField label="Window opens" {...field('from')} />
        <DateField label="Window closes" notBefore={field('from').id} {...field('to')} />
        <TextField label="Target hours" {...field('target')} />
      </div>
    </EntryForm>
  );
}
