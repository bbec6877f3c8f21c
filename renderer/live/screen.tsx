import './live.css';
import type { Reply } from '#shared/ipc/contract';
import { PRESENTATION_SURFACES } from '#shared/live/surfaces';
import { ReasonedButton, ReasonLineToolbar } from '../common/buttons';
import {
  ClassPicker,
  type LastClass,
  ScreenWithoutYear,
  useYearAndClass,
  type YearAndClass,
} from '../common/classes';
import { Notice } from '../common/notice';
import { usePress } from '../common/press';
import { frameFor } from './frames';
import { Interruption } from './interruption';
import { useLesson } from './lesson';
import { NowNext } from './now-next';
import { useProjector } from './projector';
import { RotationCard } from './rotation-card';
import { useTimer } from './timer';
import { TimerCard } from './timer-card';

/**
 * This screen remembers its own class. If the teacher looks at another class on another screen, the projector must not
 * switch to that one.
 */
const lastTaught: LastClass = { id: null };

/** The screen from which the teacher runs a lesson: with the timer, the stations, the interruptions and the projector. */
export function LiveClassroom() {
  const where = useYearAndClass(lastTaught);
  if (!where.year) return <ScreenWithoutYear name="Live classroom" from={where} />;
  return <LessonOfYear year={where.year} where={where} />;
}

type Year = NonNullable<Reply<'year:list'>['active']>;

function LessonOfYear({ year, where }: { year: Year; where: YearAndClass }) {
  const timer = useTimer();
  const sectionId = where.chosen?.id ?? null;
  const { lesson, error, ...read } = useLesson(year.id, where.chosen);
  const projector = useProjector(
    (surface) => frameFor(surface, lesson, timer.state, Date.now()),
    timer.state,
  );

  const answers = usePress();
  const project = {
    timer: () => void answers.press('timer', () => projector.project('timer')),
    nowNext: () => void answers.press('now-next', () => projector.project('now-next')),
    board: () => void answers.press('board', () => projector.project('rotation-board')),
    blank: () => void answers.press('blank', () => projector.project('blank')),
  };
  // The rotation board appears only when its data and the presets are loaded. Before that, a choice or a press in it would
  // be lost, and the presets above would move it.
  const awaitsBoard = [read.board, read.stations, read.presets].some(({ data, loading }) => loading && !data);
  const onWall = PRESENTATION_SURFACES.find(({ id }) => id === projector.surface);
  const failure = where.error ?? error ?? projector.error;
  return (
    <>
      <header data-once>
        <ReasonLineToolbar
          className="screen-head"
          note={
            <>
              {answers.outcome && <b className="done">{answers.outcome} </b>}
              Escape blanks <b>this</b> screen and leaves the projector running — the honest mitigation when
              the room mirrors your display. It cannot stop mirroring itself.
            </>
          }
        >
          <h1>Live classroom</h1>
          <ClassPicker from={where} evenEmpty />
          <fieldset className="pick">
            <legend>Projector</legend>
            {projector.open && <span className="tag">Wall: {onWall?.title}</span>}
            <ReasonedButton
              reason={null}
              busy={answers.busy('projector')}
              afterPress={answers.answerFor('projector')}
              onClick={() => answers.press('projector', projector.openOrClose)}
            >
              {projector.open ? 'Close projector' : 'Open projector'}
            </ReasonedButton>
            <ReasonedButton reason={null} afterPress={answers.answerFor('blank')} onClick={project.blank}>
              Blank the wall
            </ReasonedButton>
          </fieldset>
        </ReasonLineToolbar>
      </header>
      <div className="stack" data-once>
        {failure && <Notice kind="error">{failure}</Notice>}
        <div className="lesson">
          <div className="stack">
            <Interruption
              yearId={year.id}
              sectionId={sectionId}
              running={read.interruption.data?.interruption}
              categories={read.categories.data?.categories ?? []}
              answers={answers}
              reload={read.interruption.reload}
            />
            <NowNext
              nowNext={lesson.nowNext}
              arriving={lesson.arriving}
              afterPress={answers.answerFor('now-next')}
              onProject={project.nowNext}
            />
          </div>
          <TimerCard
            timer={timer}
            profile={lesson.profile}
            sectionId={sectionId}
            presets={read.presets.data?.presets ?? []}
            reloadPresets={read.presets.reload}
            answers={answers}
            onProject={project.timer}
          />
        </div>
        {!awaitsBoard && (
          <RotationCard
            key={lesson.board?.id}
            lesson={lesson}
            sets={read.sets}
            nameOf={read.nameOf}
            timer={timer}
            answers={answers}
            reloadBoard={read.board.reload}
            reloadStations={read.stations.reload}
            onProject={project.board}
          />
        )}
      </div>
    </>
  );
}
