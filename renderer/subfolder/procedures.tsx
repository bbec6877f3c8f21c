import { IPC } from '#shared/ipc/channels';
import { PROCEDURE_KINDS, type ProcedureKind } from '#shared/subfolder/kinds';
import type { Procedure } from '#shared/subfolder/replies';
import { ReasonedButton } from '../common/buttons';
import { invokeMain } from '../common/client';
import { useDraft } from '../common/draft';
import { EmptyState } from '../common/empty-state';
import { EntryForm } from '../common/entry-form';
import { CHOOSE, ChoiceField, TextField, wordOptions } from '../common/fields';
import { limitsOf } from '../common/limits';
import { stillNeeds } from '../common/missing-fields';
import { RecordRow } from '../common/record-row';
import type { Folder } from './folder';

const FIRST = { kind: 'arrival' as ProcedureKind | '', title: '', body: '' };

export function Procedures({
  yearId,
  sectionId,
  press: { press, busy, answerFor },
  procedures,
  behind,
}: Folder & {
  procedures: Procedure[] | undefined;
  /** True while `procedures` are still those of the class before. Removing one then would change that class's packet. */
  behind: boolean;
}) {
  const { draft, field, change, emptied } = useDraft('procedure', FIRST, sectionId);
  const { kind, title, body } = draft;

  const add = () =>
    press('add procedure', async () => {
      if (sectionId === undefined || kind === '') return;
      await invokeMain(IPC.subSaveProcedure, { sectionId, yearId, kind, title, body });
    });
  const remove = (procedure: Procedure) =>
    press(procedure.id, async () => {
      await invokeMain(IPC.subRemoveProcedure, { id: procedure.id });
      // Puts the removed procedure into the form, if that is empty. There the teacher can correct it, or add it again if she
      // removed it by mistake.
      change((now) => (now.title.trim() || now.body.trim() ? {} : procedure));
      return `“${procedure.title}” is out of the packet.`;
    });

  return (
    // The form counts as unsaved if it has text: a removed procedure is stored nowhere else.
    <section className="card" data-half-typed={Boolean(title.trim() || body.trim()) || undefined}>
      <h2>How the room runs</h2>
      {procedures?.length === 0 && (
        <EmptyState
          kind="allClear"
          message="Nothing written yet."
          detail="What you write here goes into the substitute packet for the day you are looking at."
        />
      )}
      <ul className="rows" inert={behind}>
        {procedures?.map((procedure) => (
          <RecordRow
            key={procedure.id}
            about={
              <>
                <span className="tag">{procedure.kind}</span> <b>{procedure.title}</b>
                <p className="hint words">{procedure.body}</p>
              </>
            }
          >
            <ReasonedButton
              className="link"
              aria-label={`Take the ${procedure.title} procedure out of the packet`}
              reason={null}
              busy={busy(procedure.id)}
              afterPress={answerFor(procedure.id)}
              onClick={() => void remove(procedure)}
            >
              take it out
            </ReasonedButton>
          </RecordRow>
        ))}
      </ul>
      <EntryForm
        inCard
        refusal={
          sectionId === undefined
            ? { sentence: 'Choose a class above — the sub folder belongs to one.', focus: 'section' }
            : stillNeeds('This procedure', [
                { missing: kind === '', words: 'what kind it is', field: 'procedure-kind' },
                { missing: !title.trim(), words: 'a title', field: 'procedure-title' },
                { missing: !body.trim(), words: 'what to do', field: 'procedure-body' },
              ])
        }
        confirm="Add procedure"
        quiet
        busy={busy('add procedure')}
        afterPress={answerFor('add procedure')}
        onSubmit={add}
        next={emptied({ kind: '', title: '', body: '' })}
      >
        <div className="field-row">
          <ChoiceField
            label="Kind"
            choose={CHOOSE}
            options={wordOptions(PROCEDURE_KINDS)}
            {...field('kind')}
          />
          <TextField label="Title" {...limitsOf(IPC.subSaveProcedure, 'title')} {...field('title')} />
        </div>
        <div className="field-row">
          <TextField
            label="What to do"
            className="long"
            {...limitsOf(IPC.subSaveProcedure, 'body')}
            {...field('body')}
          />
        </div>
      </EntryForm>
    </section>
  );
}
