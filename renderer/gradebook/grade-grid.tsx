import { memo, useLayoutEffect, useRef, useState, useSyncExternalStore } from 'react';
import type { FiledPeriod } from '#shared/grades/due-date';
import { IPC } from '#shared/ipc/channels';
import type { PeriodShape } from '#shared/year-rules';
import { ReasonedButton, ReasonLineToolbar } from '../common/buttons';
import { invokeMain } from '../common/client';
import { EmptyState } from '../common/empty-state';
import { Notice } from '../common/notice';
import { Waiting } from '../common/waiting';
import { CorrectAssignmentDialog } from './correct-assignment';
import { type Grid, type GridState, halfTyped, openGrid, unsavedNote } from './grid-model';
import { NewAssignmentDialog } from './new-assignment';
import { RemoveAssignmentDialog } from './remove-assignment';
import { useWaitingKeys } from './score-keys';
import { type OverMaximum, overMaximumSentence, putBackLabel, removedSentence } from './score-sentences';
import { ScoreTable } from './score-table';

interface GradeGridProps {
  sectionId: string;
  subjectId: string;
  gradingPeriodId: string;
  yearId: string;
  periods: readonly FiledPeriod[];
  year: PeriodShape;
  /** Whether the teacher has chosen another class, whose subjects are still loading. */
  awaitsSubject: boolean;
}

const openOnMain = () =>
  openGrid({
    read: (subjectId, gradingPeriodId) => invokeMain(IPC.gradeGrid, { subjectId, gradingPeriodId }),
    write: (scores) => invokeMain(IPC.gradeSetScores, { scores }),
  });

/** Score entry for one subject in one grading period. */
export function GradeGrid(place: GradeGridProps) {
  const { sectionId, subjectId, gradingPeriodId, awaitsSubject } = place;
  const [grid] = useState(openOnMain);
  const state = useSyncExternalStore(grid.subscribe, grid.get);
  const [{ table, focusTable }] = useState(tableFocus);
  useWaitingKeys(grid, focusTable);

  useLayoutEffect(() => {
    void grid.show({ sectionId, subjectId: awaitsSubject ? null : subjectId, gradingPeriodId });
  }, [grid, sectionId, subjectId, gradingPeriodId, awaitsSubject]);

  const { sheet, loadError, info, lastRemoved } = state;
  const failed = loadError !== null && <Notice kind="error">{loadError}</Notice>;
  // Marks the screen as having unsaved scores. Usually the table does so, but there is none while scores are loading, or in
  // a grading period without assignments.
  const waits = <span hidden data-half-typed={halfTyped(state)} />;
  if (!sheet)
    return (
      <>
        {failed || <Waiting>Loading gradebook…</Waiting>}
        {waits}
      </>
    );

  const empty = sheet.columns.length === 0;
  return (
    <>
      {failed}
      {info !== null && <Notice kind="done">{info}</Notice>}
      <Toolbar
        grid={grid}
        empty={empty}
        canUndo={state.history.length > 0}
        lastRemoved={lastRemoved}
        refusal={state.answer}
        note={state.note ?? unsavedNote(state)}
        overMaximum={state.overMaximum}
        elsewhere={grid.unsavedElsewhere()}
        onAnswered={focusTable}
      />
      {empty ? (
        <>
          <EmptyState
            kind="not-set-up"
            message="No assignments yet in this grading period."
            whatItWillShow="Once you add one, this becomes the keyboard grid — a column per assignment, a row per child, arrows and Enter to move."
            action={{ label: 'Add the first assignment…', onClick: () => grid.openDialog('new') }}
          />
          {waits}
        </>
      ) : (
        <ScoreTable
          grid={grid}
          state={state}
          sheet={sheet}
          notices={[loadError, info].filter((notice) => notice !== null).length}
          table={table}
        />
      )}
      <OpenDialog {...{ grid, state, place }} onDone={focusTable} />
    </>
  );
}

/**
 * Returns the ref for the table, and a function that focuses it. If the table is not rendered yet, it gets the focus as soon
 * as it is.
 */
function tableFocus() {
  let drawn: HTMLTableElement | null = null;
  let wanted = false;
  return {
    table(element: HTMLTableElement | null) {
      drawn = element;
      if (wanted) element?.focus();
      wanted = false;
    },
    focusTable() {
      wanted = drawn === null;
      drawn?.focus({ preventScroll: true });
    },
  };
}

const Toolbar = memo(function Toolbar({
  grid,
  empty,
  canUndo,
  lastRemoved,
  refusal,
  note,
  overMaximum,
  elsewhere,
  onAnswered,
}: {
  grid: Grid;
  empty: boolean;
  canUndo: boolean;
  lastRemoved: string | null;
  refusal: string | null;
  note: string | null;
  /**
   * A score far above the points possible. The question about it is in the toolbar's message line, which keeps its height,
   * so that the grid does not move.
   */
  overMaximum: OverMaximum | null;
  /** The message about an unsaved score on another sheet, or null. */
  elsewhere: string | null;
  onAnswered: () => void;
}) {
  const nothingToUndo =
    lastRemoved === null
      ? 'There is no score change left to undo. Undo puts back scores typed into this grid.'
      : removedSentence(lastRemoved);
  const none = 'This subject has no assignments in this grading period yet';
  return (
    <ReasonLineToolbar
      note={
        (refusal && <span className="refused">{refusal}</span>) ??
        note ??
        (overMaximum && <OverMaximumNote {...{ grid, overMaximum, onAnswered }} />) ??
        (elsewhere && <span className="refused">{elsewhere}</span>)
      }
    >
      <button type="button" className="btn" onClick={() => grid.openDialog('new')}>
        New assignment… <small>(Ctrl+N)</small>
      </button>
      <ReasonedButton
        data-once
        reason={canUndo ? null : nothingToUndo}
        waitsForPress={lastRemoved === null}
        onClick={grid.undo}
      >
        Undo <small>(Ctrl+Z)</small>
      </ReasonedButton>
      <ReasonedButton
        reason={empty ? `${none}. Make one and it can be corrected.` : null}
        waitsForPress
        onClick={() => grid.openDialog('correct')}
      >
        Correct assignment… <small>(Ctrl+E)</small>
      </ReasonedButton>
      <ReasonedButton
        reason={empty ? `${none}, so there is none to remove.` : null}
        waitsForPress
        onClick={() => grid.openDialog('remove')}
      >
        Remove assignment… <small>(Ctrl+Del)</small>
      </ReasonedButton>
      <p className="legend">
        Type to score ·{' '}
        <span>
          <kbd>m</kbd> missing ·
        </span>{' '}
        <span>
          <kbd>x</kbd> excused ·
        </span>{' '}
        <span>
          <kbd>n</kbd> not assessed ·
        </span>{' '}
        <span>
          <kbd>l</kbd> late ·
        </span>{' '}
        <span>
          <kbd>Ctrl+D</kbd> fill down
        </span>
      </p>
    </ReasonLineToolbar>
  );
});

function OverMaximumNote({
  grid,
  overMaximum,
  onAnswered,
}: {
  grid: Grid;
  overMaximum: OverMaximum;
  onAnswered: () => void;
}) {
  const answer = (act: () => void) => () => {
    act();
    onAnswered();
  };
  return (
    <span className="over-maximum">
      {overMaximumSentence(overMaximum)}{' '}
      <button type="button" className="link" onClick={answer(grid.keepAsEntered)}>
        Keep it
      </button>{' '}
      <button type="button" className="link" onClick={answer(grid.putBack)}>
        {putBackLabel(overMaximum)}
      </button>
    </span>
  );
}

/** The assignment dialog that is open, if any. */
function OpenDialog({
  grid,
  state: { dialog, sheet, behind },
  place,
  onDone,
}: {
  grid: Grid;
  state: GridState;
  place: GradeGridProps;
  /** Called after the dialog has closed. Focuses the grid again. */
  onDone: () => void;
}) {
  // Opens only when the grid of the chosen subject is loaded. Once open, the dialog stays, even if a new grading period
  // begins and its grid is still loading.
  const isOpen = useRef(false);
  isOpen.current = dialog !== null && (isOpen.current || !behind);
  if (!dialog || !sheet || !isOpen.current) return null;
  const { scale, config } = sheet;
  const filing = { ...place, scale, categories: config.categories };
  const then = (act: () => void) => {
    act();
    onDone();
  };
  // The focus returns to the scores, if there are any. On the button that opened the dialog, the next Enter would open it
  // again, and a score would become the reason for which an assignment is removed.
  const cancel = () => (sheet.columns.length > 0 ? then(grid.closeDialog) : grid.closeDialog());
  if (dialog.kind === 'new') {
    return (
      <NewAssignmentDialog
        {...filing}
        onCancel={cancel}
        onCreated={(assignment) => then(() => grid.created(assignment))}
      />
    );
  }
  const { assignment } = dialog;
  if (dialog.kind === 'correct') {
    return (
      <CorrectAssignmentDialog
        {...filing}
        mode={config.mode}
        assignment={assignment}
        onCancel={cancel}
        onSaved={(name) => then(() => grid.corrected(name))}
      />
    );
  }
  return (
    <RemoveAssignmentDialog
      assignment={assignment}
      dropsLowest={config.categories.some(({ dropLowest }) => dropLowest > 0)}
      onCancel={cancel}
      onRemoved={() => then(() => grid.removed(assignment))}
    />
  );
}
