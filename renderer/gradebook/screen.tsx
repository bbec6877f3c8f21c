import './gradebook.css';
import { useEffect, useRef, useState } from 'react';
import type { OpenedResults } from '#shared/exam-import/replies';
import { IPC } from '#shared/ipc/channels';
import { NO_CLASS_YET_FOR_GRADES } from '#shared/year/classes';
import type { GradingPeriod, SchoolYear, Section } from '#shared/year/replies';
import { NoClassNotice, NoYearNotice, useClass } from '../common/classes';
import { invokeMain } from '../common/client';
import { ChoiceField } from '../common/fields';
import { staysInSight } from '../common/focus';
import { useGradingPeriod } from '../common/grading-period';
import { KeepUnsaved } from '../common/keep-unsaved';
import { useCachedAnswer } from '../common/load';
import { Notice } from '../common/notice';
import { Segments, Tabs } from '../common/tabs';
import { useUnclaimedKeys } from '../common/unclaimed-keys';
import { ExamImport, ExamResultsDoor, RememberedMatches } from '../exam-import';
import { GradeGrid } from './grade-grid';
import { GradebookExport } from './gradebook-export';
import { MissingWork } from './missing-work';
import { RemovedAssignments } from './removed-assignments';
import { SCORES } from './score-keys';
import { SubjectSetup } from './subject-setup';

const VIEWS = [
  { key: 'scores', label: 'Scores' },
  { key: 'missing', label: 'Missing work' },
  { key: 'setup', label: 'Setup' },
] as const;

type View = (typeof VIEWS)[number]['key'];

/** The gradebook of the active school year. Shows one class, grading period and subject in one of the `VIEWS`. */
export function GradebookScreen() {
  useUnclaimedKeys(SCORES);
  const { data, error, loading } = useCachedAnswer('year, classes and periods', async () => {
    const { active } = await invokeMain(IPC.yearList);
    if (!active) return null;
    const inYear = { yearId: active.id };
    const [{ sections }, { periods }] = await Promise.all([
      invokeMain(IPC.sectionList, inYear),
      invokeMain(IPC.yearPeriods, inYear),
    ]);
    return { year: active, classes: sections, periods };
  });

  const { chosen, choose } = useClass(data?.classes ?? []);
  if (data && chosen) return <Gradebook {...data} sectionId={chosen.id} chooseClass={choose} />;
  return (
    <>
      <header className="screen-head">
        <h1>Gradebook</h1>
        {loading && <div className="awaited" />}
      </header>
      {error !== null && <Notice kind="error">{error}</Notice>}
      {data === null && <NoYearNotice />}
      {data && <NoClassNotice sentence={NO_CLASS_YET_FOR_GRADES} />}
    </>
  );
}

interface GradebookProps {
  year: SchoolYear;
  classes: Section[];
  sectionId: string;
  chooseClass: (classId: string) => void;
  periods: GradingPeriod[];
}

function Gradebook({ year, classes, sectionId, chooseClass, periods }: GradebookProps) {
  const [period, choosePeriod] = useGradingPeriod(periods);
  const gradingPeriodId = period?.id;
  const { subjects, subjectId, chooseSubject, error, known, loading } = useSubjects(sectionId);
  const [view, chooseView] = useState<View>('scores');
  const [results, setResults] = useOpenedResults();

  const hasScores = view === 'scores' && subjectId !== undefined && gradingPeriodId !== undefined;
  const spans = periods.map(({ id, label, start_date, end_date }) => ({
    id,
    label,
    startDate: start_date,
    endDate: end_date,
  }));
  return (
    <>
      {results && <ExamImport opened={results} onFinished={() => setResults(null)} />}
      <KeepUnsaved at={results ? '' : 'gradebook'}>
        {!results && (
          <>
            <div className="one-window" ref={view === 'setup' ? staysInSight : undefined}>
              <header className="screen-head">
                <h1>Gradebook</h1>
                <ChoiceField
                  id="gradebook-class"
                  label="Class"
                  inline
                  value={sectionId}
                  options={classes.map(({ id, name }) => ({ value: id, label: name }))}
                  onChange={chooseClass}
                />
                <ChoiceField
                  id="gradebook-period"
                  label="Grading period"
                  inline
                  value={gradingPeriodId ?? ''}
                  options={periods.map(({ id, label }) => ({ value: id, label }))}
                  onChange={choosePeriod}
                />
              </header>
              {error !== null && <Notice kind="error">{error}</Notice>}
              <div className="tab-row">
                {subjects.length > 0 && (
                  <Tabs
                    label="Subjects"
                    tabs={subjects.map(({ id, name }) => ({ key: id, label: name }))}
                    chosen={subjectId ?? ''}
                    onChoose={chooseSubject}
                  />
                )}
                {!known && <div className="awaited" />}
                <Segments label="Gradebook views" tabs={VIEWS} chosen={view} onChoose={chooseView} />
              </div>
              <KeepUnsaved at={hasScores ? view : ''}>
                {hasScores && (
                  <GradeGrid
                    sectionId={sectionId}
                    subjectId={subjectId}
                    gradingPeriodId={gradingPeriodId}
                    yearId={year.id}
                    periods={spans}
                    year={{ label: year.label, startDate: year.start_date, endDate: year.end_date }}
                    awaitsSubject={loading}
                  />
                )}
              </KeepUnsaved>
            </div>
            {view === 'scores' && gradingPeriodId && known && (
              <>
                {subjectId && (
                  <RemovedAssignments
                    subjectId={subjectId}
                    gradingPeriodId={gradingPeriodId}
                    periods={periods}
                  />
                )}
                <ExamResultsDoor onOpened={setResults} />
                <GradebookExport
                  sectionId={sectionId}
                  subjectId={subjectId}
                  gradingPeriodId={gradingPeriodId}
                />
              </>
            )}
            {view === 'missing' && <MissingWork sectionId={sectionId} yearId={year.id} />}
            <KeepUnsaved at={view === 'setup' ? view : ''}>
              {view === 'setup' && (
                <>
                  {subjectId && <SubjectSetup subjectId={subjectId} />}
                  <RememberedMatches onOpened={setResults} />
                </>
              )}
            </KeepUnsaved>
          </>
        )}
      </KeepUnsaved>
    </>
  );
}

/**
 * Returns the subjects of a class. While they load, the subjects of the class before stay, so that the grid is not removed.
 * A class starts with its first subject. If its list loads again, the chosen subject stays.
 */
function useSubjects(sectionId: string) {
  const { data, error, loading } = useCachedAnswer(`subjects of ${sectionId}`, () =>
    invokeMain(IPC.subjectList, { sectionId }),
  );
  const [shown, setShown] = useState({ from: data, subjectId: data?.subjects[0]?.id });
  if (data && data !== shown.from) {
    const { subjects } = data;
    const chosen = subjects.find(({ id }) => id === shown.subjectId) ?? subjects[0];
    setShown({ from: data, subjectId: chosen?.id });
  }

  const failed = error !== null;
  return {
    subjects: (!failed && shown.from?.subjects) || [],
    subjectId: failed ? undefined : shown.subjectId,
    chooseSubject: (subjectId: string) => setShown({ ...shown, subjectId }),
    error,
    loading,
    /** True once the list of subjects has loaded, even if it is empty, or has failed to load. */
    known: failed || shown.from !== undefined,
  };
}

/**
 * Holds the open results file. Main closes the file when the teacher leaves the gradebook, even if she leaves while it is
 * being opened.
 */
function useOpenedResults() {
  const [results, setResults] = useState<OpenedResults | null>(null);
  const open = useRef(results);
  const hasLeft = useRef(false);
  const hold = (opened: OpenedResults | null) => {
    open.current = opened;
    if (hasLeft.current) letGo(opened);
    else setResults(opened);
  };
  useEffect(() => {
    hasLeft.current = false;
    return () => {
      hasLeft.current = true;
      letGo(open.current);
      open.current = null;
      setResults(null);
    };
  }, []);
  return [results, hold] as const;
}

function letGo(opened: OpenedResults | null): void {
  if (opened) void invokeMain(IPC.examImportClose, { token: opened.token }).catch(() => {});
}
