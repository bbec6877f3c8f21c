import { useState } from 'react';
import type { ListedForm } from '#shared/forms/replies';
import type { SchoolClass } from '../common/classes';
import { EmptyState } from '../common/empty-state';
import { RecordRow } from '../common/record-row';
import { FormCompletionBar, OverdueTag, whatItAsks } from './about-form';
import { NewForm } from './new-form';

interface FormListProps {
  yearId: string;
  classes: SchoolClass[];
  forms: ListedForm[];
  today: string;
  onChanged: () => Promise<unknown>;
  onDone: (sentence: string) => void;
  onOpen: (formId: string) => void;
}

export function FormList({ forms, today, onOpen, ...sending }: FormListProps) {
  const [isAdding, setAdding] = useState(false);
  const add = () => setAdding(true);
  return (
    <>
      {isAdding ? (
        <NewForm {...sending} today={today} onClose={() => setAdding(false)} />
      ) : (
        <button type="button" className="btn" id="new-form" onClick={add}>
          New form…
        </button>
      )}
      {forms.length === 0 ? (
        <EmptyState
          kind="not-set-up"
          message="No forms yet."
          whatItWillShow="Every form you send home will be listed here, with who still owes one and how many days it is overdue."
          action={{ id: 'first-form', label: 'Add a form…', onClick: add }}
        />
      ) : (
        <section className="card">
          <ul className="rows wordy">
            {forms.map((form) => (
              <RecordRow
                key={form.id}
                about={
                  <>
                    <b>{form.title}</b> {form.overdue && <OverdueTag dueDate={form.dueDate} today={today} />}
                    <p className="hint">
                      due {form.dueDate}
                      {whatItAsks(form)}
                    </p>
                  </>
                }
              >
                <FormCompletionBar {...form.completion} />
                <button
                  type="button"
                  className="btn in-row"
                  aria-label={`Open ${form.title}`}
                  onClick={() => onOpen(form.id)}
                >
                  Open
                </button>
              </RecordRow>
            ))}
          </ul>
        </section>
      )}
    </>
  );
}
