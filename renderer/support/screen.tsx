/*
 * Shows the support caseload of a school year and lets the chosen class's binder set be printed.
 * Support resolves year and class first: without a year it stops at the no-year screen, otherwise
 * ProfileInPlace supplies an openProfile callback that travels through CaseloadOfYear to the
 * button in each table row. The caseload request carries just the year, while the class choice
 * feeds the print toolbar, so changing class leaves the table's request as it was.
 */
import { IPC } from '#shared/ipc/channels';
import type { CaseloadEntry } from '#shared/support/replies';
import { describeDesignation } from '#shared/support/rules';
import { todayIso } from '#shared/time';
import type { SchoolYear } from '#shared/year/replies';
import { ReasonLineToolbar } from '../common/buttons';
import {
  ClassPicker,
  NoClassNotice,
  ScreenWithoutYear,
  useYearAndClass,
  type YearAndClass,
} from '../common/classes';
import { DocumentExit } from '../common/document-exit';
import { type ListColumn, ListTable } from '../common/list-table';
import { useLoad } from '../common/load';
import { Notice, StatusLine, useMessageFor } from '../common/notice';
import { ProfileInPlace } from '../roster';

/** Lists every child with a support plan, the soonest review first. */
export function Support() {
  const where = useYearAndClass();
  const { year } = where;
  if (!year) return <ScreenWithoutYear name="Support" from={where} />;
  return (
    <ProfileInPlace yearId={year.id} startAt="support" back="support">
      {(openProfile) => <CaseloadOfYear year={year} where={where} onOpenProfile={openProfile} />}
    </ProfileInPlace>
  );
}

interface CaseloadOfYearProps {
  year: SchoolYear;
  /** The chosen class only decides which binder set is printed. The list shows all classes. */
  where: YearAndClass;
  onOpenProfile: (studentId: string) => void;
}

function CaseloadOfYear({ year, where, onOpenProfile }: CaseloadOfYearProps) {
  // May be empty while a year exists. The table still shows then, but params yields null and the
  // toolbar gives the reason why there is nothing to print.
  const { chosen } = where;
  // Rows appear in the order the reply gives, as nothing here sorts them. Until data arrives the
  // card is left out, so the "no student" text cannot show before the answer is known.
  const { data, error } = useLoad(IPC.supportCaseload, { yearId: year.id });
  // The delivery sentence is held against the chosen class's id, since it reports on the binder
  // set of that one class.
  const [delivered, setDelivered] = useMessageFor(chosen?.id);

  return (
    <>
      <header className="screen-head">
        <h1>Support</h1>
      </header>
      <div className="stack">
        {error && <Notice kind="error">{error}</Notice>}
        {!where.chosen && <NoClassNotice />}
        <StatusLine sentence={delivered} />
        <div className="paper-row">
          <ReasonLineToolbar>
            <ClassPicker from={where} evenEmpty />
            <DocumentExit
              what="the class’s binder set"
              templateId="support-card"
              params={() => (chosen ? { sectionId: chosen.id, yearId: year.id, asOf: todayIso() } : null)}
              reason={chosen ? null : 'Choose a class above — a binder set covers one class.'}
              suffix="These pages go in the secured binder — not on a desk, a wall, or a lanyard."
              onDelivered={setDelivered}
            />
          </ReasonLineToolbar>
        </div>
        {data && (
          <section className="card">
            {data.caseload.length === 0 ? (
              <>
                <p>No student in {year.label} has a support designation on file.</p>
                <p className="hint">
                  Add one on the Support tab of a child, whom you open on the Roster screen.
                </p>
              </>
            ) : (
              <ListTable
                label="Caseload"
                columns={columns(onOpenProfile)}
                rows={data.caseload}
                keyOf={({ studentId }) => studentId}
              />
            )}
          </section>
        )}
      </div>
    </>
  );
}

/**
 * A function rather than a constant because the last column's button needs onOpenProfile. That
 * button's aria-label adds the student's name, as its visible text is the same in every row.
 */
const columns = (onOpenProfile: (studentId: string) => void): ListColumn<CaseloadEntry>[] => [
  ['Student', ({ name }) => <b>{name}</b>],
  ['Class', ({ sectionName }) => sectionName],
  [
    'Designations',
    ({ designations }) => (
      <div className="tags">
        {designations.map((designation) => (
          <span className="tag" key={designation.id}>
            {describeDesignation(designation)}
          </span>
        ))}
      </div>
    ),
  ],
  ['In force today', ({ accommodationCount }) => accommodationCount, 'figure'],
  ['Next review', ({ nextReview }) => <NextReview date={nextReview} />],
  [
    '',
    ({ studentId, name }) => (
      <button
        type="button"
        className="btn in-row"
        aria-label={`Open profile: ${name}`}
        onClick={() => onOpenProfile(studentId)}
      >
        Open profile
      </button>
    ),
  ],
];

function NextReview({ date }: { date: string | null }) {
  if (date === null) return <span className="hint">no date set</span>;
  // ISO dates sort correctly as plain text, so comparing strings is enough. If today is
  // 2026-09-10, a review on 2026-09-09 is overdue, while one on 2026-09-10 is shown plain.
  return date < todayIso() ? <span className="tag warn">{date} — overdue</span> : date;
}
