import './gradebook.css';
import type {
  ClassGrades,
  ClassGradesParams,
  ClassGradesRow,
  StudentGrades,
  StudentGradesParams,
  StudentSubject,
} from '../../../shared/gradebook/print';
import type { CellValue } from '../../../shared/grades/math';
import { printHundredths } from '../../../shared/grades/units';
import type { PrintedCopy } from '../../../shared/ipc/contract';
import { Sheet } from '../sheet';

/** What fits between the names and the grade on one sheet. */
const MOST_COLUMNS = 11;
/** Beyond this, the name of an assignment is longer than its column is wide, and is turned. */
const MOST_WIDE_COLUMNS = 6;

export function GradebookPrint({ payload, params }: PrintedCopy) {
  const grades = payload.GRD as ClassGrades | undefined;
  if (!grades) return <NothingToPrint />;
  const { subjectName, sectionName, periodLabel, generatedOn } = params as Partial<ClassGradesParams>;
  const parts = evenParts(grades.assignments.length);
  return (
    <Sheet
      className="gradebook-print"
      title={`${subjectName} — ${sectionName}`}
      meta={[periodLabel, `printed ${generatedOn}`, grades.scaleName]}
    >
      {parts.map(([from, to]) => (
        <ClassTable key={from} grades={grades} from={from} to={to} last={to === grades.assignments.length} />
      ))}
      <p className="foot">
        M = missing · Ex = excused · — = not assessed · blank = not yet entered. A blank is not a zero.
      </p>
    </Sheet>
  );
}

/** A wide gradebook goes on below, as evenly as it divides, with the names repeated. */
function evenParts(columns: number): [from: number, to: number][] {
  const count = Math.max(1, Math.ceil(columns / MOST_COLUMNS));
  const start = (part: number) => Math.ceil((columns * part) / count);
  return Array.from({ length: count }, (_, part) => [start(part), start(part + 1)]);
}

interface TablePart {
  grades: ClassGrades;
  from: number;
  to: number;
  last: boolean;
}

function ClassTable({ grades, from, to, last }: TablePart) {
  return (
    <table className={to - from > MOST_WIDE_COLUMNS ? 'narrow' : undefined}>
      <thead>
        <tr>
          <th className="student">Student</th>
          {grades.assignments.slice(from, to).map((assignment) => (
            <th key={assignment.id} className="work">
              <b>{assignment.name}</b>
              <small>{worth(assignment.pointsPossible)}</small>
            </th>
          ))}
          {last && <th className="grade">Grade</th>}
        </tr>
      </thead>
      <tbody>
        {grades.rows.map((row, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: two children can share a name, and a printed row never moves
          <tr key={index}>
            <th scope="row" className="student">
              <b>{row.goesBy}</b> <small>{row.legalName}</small>
            </th>
            {row.cells.slice(from, to).map((cell) => (
              <td key={cell.assignmentId}>{scoreCellText(cell)}</td>
            ))}
            {last && <td className="grade">{gradeText(row)}</td>}
          </tr>
        ))}
      </tbody>
    </table>
  );
}

const worth = (pointsPossible: number) => (pointsPossible === 0 ? 'extra' : printHundredths(pointsPossible));

const STATUS_TEXT = { missing: 'M', excused: 'Ex', 'not-assessed': '—' };

export function scoreCellText({ earned, status }: CellValue): string {
  if (status) return STATUS_TEXT[status];
  return earned === null ? '' : printHundredths(earned);
}

const gradeText = ({ periodGrade, periodLabel }: ClassGradesRow) =>
  periodGrade === null ? '—' : [periodGrade, periodLabel].filter(Boolean).join(' ');

export function GradeSummary({ payload, params }: PrintedCopy) {
  const grades = payload.GRD as StudentGrades | undefined;
  if (!grades) return <NothingToPrint />;
  const { periodLabel, generatedOn } = params as Partial<StudentGradesParams>;
  return (
    <Sheet
      className="grade-summary"
      title={`${payload['ID-GN']} — grade detail`}
      meta={[periodLabel, `printed ${generatedOn}`]}
    >
      {grades.subjects.length === 0 && <p>No subjects for this student.</p>}
      {grades.subjects.map((subject) => (
        <SubjectBlock key={`${subject.sectionName}/${subject.subjectName}`} subject={subject} />
      ))}
      <p className="foot">Blank means not yet entered — it is not a zero.</p>
    </Sheet>
  );
}

function SubjectBlock({ subject }: { subject: StudentSubject }) {
  const { subjectName, sectionName, grade, label, assignments } = subject;
  const categories = subject.categories.filter((category) => category.value !== null);
  return (
    <section>
      <header>
        <h2>
          {subjectName} <small>· {sectionName}</small>
        </h2>
        <b>{grade === null ? 'No grade yet' : label ? `${grade} (${label})` : grade}</b>
      </header>
      {categories.length > 0 && (
        <table className="categories">
          <thead>
            <tr>
              <th>Category</th>
              <th>Average</th>
            </tr>
          </thead>
          <tbody>
            {categories.map(({ name, value, dropped }) => (
              <tr key={name}>
                <td>
                  {name} {dropped > 0 && <small>· {dropped} dropped</small>}
                </td>
                <td>{value}</td>
              </tr>
            ))}
          </tbody>
        </table>
      )}
      {assignments.length > 0 && (
        <table>
          <thead>
            <tr>
              <th>Assignment</th>
              <th>Due</th>
              <th>Score</th>
            </tr>
          </thead>
          <tbody>
            {assignments.map(({ name, dueDate, pointsPossible, earned, status }, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: two assignments can share a name, and a printed row never moves
              <tr key={index}>
                <td>{name}</td>
                <td>{dueDate}</td>
                <td>
                  {status ?? (earned === null ? '' : `${printHundredths(earned)} / ${worth(pointsPossible)}`)}
                </td>
              </tr>
            ))}
          </tbody>
        </table>
      )}
    </section>
  );
}

const NothingToPrint = () => (
  <Sheet>
    <p>Nothing to print: no grade data was provided for this document.</p>
  </Sheet>
);
