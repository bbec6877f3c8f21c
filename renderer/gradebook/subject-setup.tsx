import { useState } from 'react';
import type { GradeCategory, GradingMode, SubjectGradeConfig } from '#shared/grades/math';
import { formatHundredths } from '#shared/grades/units';
import { IPC } from '#shared/ipc/channels';
import { RefusalHint } from '../common/buttons';
import { invokeMain } from '../common/client';
import { useDraft } from '../common/draft';
import { EntryForm } from '../common/entry-form';
import { CheckField, ChoiceField } from '../common/fields';
import { focusById } from '../common/focus';
import { useKeepPreviousData, useLoad } from '../common/load';
import { Notice } from '../common/notice';
import { useOpenRows } from '../common/open-rows';
import { useOptimisticChoice } from '../common/optimistic-choice';
import { usePress } from '../common/press';
import { Waiting } from '../common/waiting';
import { CategoryFields, NEW_CATEGORY, readCategory, type TypedCategory } from './category-fields';

const MODES: { value: GradingMode; label: string }[] = [
  { value: 'weighted-categories', label: 'Weighted categories' },
  { value: 'total-points', label: 'Total points' },
];

/** Shows how a subject is graded, and changes it. Unsaved text is kept while the teacher looks at another subject. */
export function SubjectSetup({ subjectId }: { subjectId: string }) {
  const loaded = useLoad(IPC.gradeConfig, { subjectId });
  const { error, reload } = loaded;
  const data = useKeepPreviousData(loaded);
  const correcting = useOpenRows<GradeCategory>();
  const adding = useDraft('new-category', NEW_CATEGORY);

  if (!data) return error === null ? <Waiting>Loading…</Waiting> : <Notice kind="error">{error}</Notice>;
  const { config } = data;
  const correct = (category: GradeCategory) =>
    correcting.has(category) ? focusById(`category-${category.id}-name`) : correcting.open(category);
  return (
    <section className="card form">
      <h2>How this subject is graded</h2>
      {error !== null && <Notice kind="error">{error}</Notice>}
      {/* While another subject loads, this still shows the previous one. A click here must not change the new subject. */}
      <div className="stack" inert={!loaded.data}>
        <Rules key={subjectId} subjectId={subjectId} config={config} onChanged={reload} />
        <div>
          <h3>Categories</h3>
          <ul className="rows">
            {config.categories.map((category) => (
              <CategoryRow key={category.id} category={category} onCorrect={() => correct(category)} />
            ))}
          </ul>
          <p className="hint">
            Weights do not have to add up to 100 — they are scaled against each other, and a category with no
            scores in it drops out of the calculation entirely.
          </p>
        </div>
      </div>
      {correcting.rows.map((category) => (
        <CategoryCorrection
          key={category.id}
          category={category}
          hidden={config.categories.every(({ id }) => id !== category.id)}
          onClose={() => correcting.close(category)}
          onSaved={reload}
        />
      ))}
      <NewCategory subjectId={subjectId} adding={adding} onAdded={reload} />
    </section>
  );
}

type Rule = Partial<Pick<SubjectGradeConfig, 'mode' | 'missingCountsAsZero'>>;

/** The two rules that take effect the moment they are chosen. */
function Rules({
  subjectId,
  config,
  onChanged,
}: {
  subjectId: string;
  config: SubjectGradeConfig;
  onChanged: () => Promise<void>;
}) {
  const { press, answerFor } = usePress<'rule'>();
  const { justChosen, show } = useOptimisticChoice<Rule>();
  const shown = { ...config, ...justChosen };
  const change = (rule: Rule) => {
    const changed = press('rule', async () => {
      await invokeMain(IPC.gradeUpdateConfig, { subjectId, ...rule });
      await onChanged();
    });
    void show(rule, changed);
  };
  return (
    <>
      <ChoiceField
        id="grading-mode"
        label="Mode"
        options={MODES}
        value={shown.mode}
        onChange={(mode) => change({ mode })}
      />
      <div>
        <CheckField
          label="Missing work counts as zero"
          checked={shown.missingCountsAsZero}
          onChange={(missingCountsAsZero) => change({ missingCountsAsZero })}
        />
        <p className="hint">
          Turning this off excludes missing work from the average instead. It applies to this subject only,
          and to work already entered.
        </p>
        <RefusalHint sentence={answerFor('rule')} />
      </div>
    </>
  );
}

function CategoryRow({
  category: { name, weight, dropLowest },
  onCorrect,
}: {
  category: GradeCategory;
  onCorrect: () => void;
}) {
  return (
    <li>
      <b>{name}</b>
      <span className="hint">
        {formatHundredths(weight, { fixed: true })}%{dropLowest > 0 && ` · drop lowest ${dropLowest}`}
      </span>
      <button
        type="button"
        className="btn in-row"
        aria-label={`Correct the ${name} category…`}
        onClick={onCorrect}
      >
        Correct…
      </button>
    </li>
  );
}

function CategoryCorrection({
  category,
  hidden,
  onClose,
  onSaved,
}: {
  category: GradeCategory;
  /** Whether another subject is shown. The form keeps its text meanwhile. */
  hidden: boolean;
  onClose: () => void;
  onSaved: () => Promise<void>;
}) {
  const { press, answerFor, busy } = usePress<'save'>();
  const id = `category-${category.id}`;
  const [typed, setTyped] = useState<TypedCategory>({
    name: category.name,
    weight: formatHundredths(category.weight),
    dropLowest: String(category.dropLowest),
  });
  const { name, weight, dropLowest, problem, problemField } = readCategory(typed, 'Weight (%)');

  const save = () => {
    const changes = {
      ...(name !== category.name && { name }),
      ...(weight !== category.weight && { weight }),
      ...(dropLowest !== category.dropLowest && { dropLowest }),
    };
    if (Object.keys(changes).length === 0) {
      onClose();
      return;
    }
    void press('save', async () => {
      await invokeMain(IPC.gradeUpdateCategory, { categoryId: category.id, ...changes });
      await onSaved();
      onClose();
    });
  };

  return (
    <div hidden={hidden}>
      <EntryForm
        inCard
        refusal={problem === null ? null : { sentence: problem, focus: `${id}-${problemField}` }}
        confirm="Save this category"
        busy={busy()}
        afterPress={answerFor('save')}
        onSubmit={save}
        opened={{
          label: `Correcting the ${category.name} category`,
          startAt: `${id}-name`,
          leave: 'Leave it as it is',
          onLeave: onClose,
        }}
      >
        <p>
          A weight is applied when an average is computed, not when a score is entered — so changing it{' '}
          <b>changes every grade in this subject already entered</b>, and every report card printed from now
          on.
        </p>
        <CategoryFields id={id} labels={['Name', 'Weight (%)']} typed={typed} onType={setTyped} />
      </EntryForm>
    </div>
  );
}

function NewCategory({
  subjectId,
  adding: { draft, change, emptied },
  onAdded,
}: {
  subjectId: string;
  adding: ReturnType<typeof useDraft<TypedCategory>>;
  onAdded: () => Promise<void>;
}) {
  const { press, answerFor, busy } = usePress<'add'>(onAdded);
  const { name, weight, dropLowest, problem, problemField } = readCategory(draft, 'Its weight (%)');

  const add = () =>
    press('add', () =>
      invokeMain(IPC.gradeCreateCategory, {
        subjectId,
        name,
        weight,
        ...(dropLowest > 0 && { dropLowest }),
      }),
    );

  return (
    <EntryForm
      inCard
      quiet
      refusal={problem === null ? null : { sentence: problem, focus: `new-category-${problemField}` }}
      confirm="Add this category"
      busy={busy()}
      afterPress={answerFor('add')}
      onSubmit={add}
      next={emptied()}
    >
      <CategoryFields
        id="new-category"
        labels={['New category', 'Its weight (%)']}
        hints={['Example: Tests', 'Example: 40']}
        typed={draft}
        onType={change}
      />
    </EntryForm>
  );
}
