import './year.css';
import { IPC } from '#shared/ipc/channels';
import { useAppContext } from '../common/app-context';
import { invokeMain } from '../common/client';
import { useAnswer } from '../common/load';
import { Notice, StatusLine } from '../common/notice';
import { usePress } from '../common/press';
import { AddClass, Classes, RemovedClasses } from './classes';
import { GradingPeriods } from './grading-periods';
import { AddYear, RemovedYears, SchoolYears } from './school-years';

/** Where the teacher sets up and corrects her school year, its grading periods and its classes. */
export function YearSetup() {
  const { data, error, reload } = useAnswer('years and classes', readYears);
  const { countAgain } = useAppContext();
  const actions = usePress(() => {
    countAgain('setup');
    return reload();
  });

  return (
    <>
      <header className="screen-head">
        <h1>Year &amp; classes</h1>
      </header>
      <div className="stack">
        {error && <Notice kind="error">{error}</Notice>}
        <StatusLine sentence={actions.outcome} />
        {data && (
          <div className="beside">
            <div className="stack">
              <SchoolYears years={data.years} actions={actions} />
              {data.removed.length > 0 && <RemovedYears years={data.removed} />}
              <AddYear active={data.active} actions={actions} />
              {data.inYear && <GradingPeriods {...data.inYear} actions={actions} />}
            </div>
            {data.inYear && (
              <div className="stack">
                <Classes {...data.inYear} actions={actions} />
                {data.inYear.removed.length > 0 && (
                  <RemovedClasses classes={data.inYear.removed} actions={actions} />
                )}
                <AddClass year={data.inYear.year} actions={actions} />
              </div>
            )}
          </div>
        )}
      </div>
    </>
  );
}

/** Reads all school years, with the classes and grading periods of the one in progress. */
async function readYears() {
  const { years, active, removed } = await invokeMain(IPC.yearList);
  if (!active) return { years, active, removed, inYear: null };
  const yearId = active.id;
  const [classes, { periods }, { gaps }] = await Promise.all([
    invokeMain(IPC.sectionList, { yearId }),
    invokeMain(IPC.yearPeriods, { yearId }),
    invokeMain(IPC.periodGaps, { yearId }),
  ]);
  const inYear = { year: active, classes: classes.sections, removed: classes.removed, periods, gaps };
  return { years, active, removed, inYear };
}
