import type { ClassJob, JobAssignment } from '#shared/groups/replies';
import { ReasonedButton } from '../common/buttons';
import type { Press } from '../common/press';
import { useNeighbourTakesFocus } from '../common/record-row';
import { studentOptions } from '../common/student-choice';
import { SavingChoice } from './saving-choice';
import type { ClassInView } from './view';

interface JobTableProps extends Pick<ClassInView, 'roster' | 'behind'> {
  jobs: ClassJob[];
  assignments: JobAssignment[];
  actions: Press;
  onAssign: (job: ClassJob, studentId: string) => Promise<unknown>;
  onRetire: (jobId: string) => Promise<unknown>;
}

export function JobTable({ jobs, behind, ...row }: JobTableProps) {
  return (
    <table className="list jobs" aria-label="Class jobs" inert={behind}>
      <thead>
        <tr>
          <th scope="col">Job</th>
          <th scope="col">This week</th>
          <th scope="col">
            <span className="unseen">Retire</span>
          </th>
        </tr>
      </thead>
      <tbody>
        {jobs.map((job) => (
          <JobRow key={job.id} job={job} {...row} />
        ))}
      </tbody>
    </table>
  );
}

const STAYS_WITH_SOMEBODY = 'A job that was handed out stays with somebody. Choose who takes it over.';

function JobRow({
  job,
  roster,
  assignments,
  actions,
  onAssign,
  onRetire,
}: Omit<JobTableProps, 'jobs' | 'behind'> & { job: ClassJob }) {
  const { id: jobId, name } = job;
  const held = assignments.find((assignment) => assignment.jobId === jobId);
  const holder = held?.studentId ?? '';
  const left = held && !roster.some(({ id }) => id === holder);
  return (
    <tr ref={useNeighbourTakesFocus<HTMLTableRowElement>()}>
      <td>{name}</td>
      <td>
        <SavingChoice
          label={`Who has ${name}`}
          value={holder}
          none="— nobody —"
          options={[...studentOptions(roster), ...(left ? [{ value: holder, label: '—' }] : [])]}
          save={async (studentId) => {
            if (studentId) await onAssign(job, studentId);
            else if (held) throw new Error(STAYS_WITH_SOMEBODY);
          }}
        >
          {held?.mode === 'manual' && <span className="tag">set by hand</span>}
        </SavingChoice>
      </td>
      <td>
        <ReasonedButton
          className="btn in-row"
          aria-label={`Retire ${name}`}
          reason={null}
          busy={actions.busy(jobId)}
          afterPress={actions.answerFor(jobId)}
          onClick={() => onRetire(jobId)}
        >
          Retire
        </ReasonedButton>
      </td>
    </tr>
  );
}
