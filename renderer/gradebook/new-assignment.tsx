import type { Assignment } from '#shared/gradebook/replies';
import type { GradeCategory } from '#shared/grades/math';
import { type DisplayScale, defaultPointsPossible } from '#shared/grades/scales';
import { formatHundredths } from '#shared/grades/units';
import { IPC } from '#shared/ipc/channels';
import { todayIso } from '#shared/time';
import { invokeMain } from '../common/client';
import { useDraft } from '../common/draft';
import { CHOOSE, DateField } from '../common/fields';
import { Panel } from '../common/panel';
import {
  CategoryField,
  DueDateLine,
  DueField,
  type Filing,
  NameField,
  POINTS_FIELD,
  PointsField,
  parsePointsPossible,
} from './assignment-fields';

interface NewAssignmentProps extends Filing {
  subjectId: string;
  yearId: string;
  scale: DisplayScale;
  categories: readonly GradeCategory[];
  onCreated: (assignment: Assignment) => void;
  onCancel: () => void;
}

export function NewAssignmentDialog(props: NewAssignmentProps) {
  const { subjectId, gradingPeriodId, yearId, scale, categories } = props;
  const today = todayIso();
  const start = {
    name: '',
    categoryId: '',
    assignedDate: today,
    dueDate: today,
    points: formatHundredths(defaultPointsPossible(scale)),
  };
  const { draft, field } = useDraft('assignment', start);
  const { name, categoryId, assignedDate, dueDate, points } = draft;
  const { value: pointsPossible, problem } = parsePointsPossible(points);

  const create = async () => {
    if (pointsPossible === null) return;
    const assignment = await invokeMain(IPC.gradeCreateAssignment, {
      subjectId,
      gradingPeriodId,
      yearId,
      name,
      ...(categoryId && { categoryId }),
      assignedDate,
      dueDate,
      pointsPossible,
    });
    props.onCreated(assignment);
  };

  const whatGoes = name.trim() === '' ? 'What you typed here' : `“${name.trim()}” and what you typed here`;
  return (
    <Panel
      label="Assignment details"
      heading="New assignment"
      startAt="assignment-name"
      refusal={problem === null ? null : { sentence: problem, focus: POINTS_FIELD }}
      confirm="Add assignment"
      onConfirm={create}
      cancel="Cancel"
      onCancel={props.onCancel}
      changed={Object.entries(start).some(([field, text]) => draft[field as keyof typeof start] !== text)}
      leaveCheck={{
        title: 'Leave without adding?',
        detail: `${whatGoes} goes with it.`,
        leaveLabel: 'Leave without adding',
      }}
    >
      <NameField value={name} onChange={field('name').onChange} />
      <CategoryField
        categories={categories}
        choose={CHOOSE}
        value={categoryId}
        onChange={field('categoryId').onChange}
      />
      <div>
        <div className="beside">
          <DateField
            id="assignment-assigned"
            label="Assigned"
            required
            value={assignedDate}
            onChange={field('assignedDate').onChange}
          />
          <DueField notBefore="assignment-assigned" value={dueDate} onChange={field('dueDate').onChange} />
        </div>
        <DueDateLine date={dueDate} filing={props} />
      </div>
      <PointsField
        value={points}
        onChange={field('points').onChange}
        problem={problem}
        remark={
          scale.kind === 'mark'
            ? 'Leave at the scale maximum to type marks. Changing it switches this assignment to numbers.'
            : 'Use 0 for pure extra credit.'
        }
      />
    </Panel>
  );
}
