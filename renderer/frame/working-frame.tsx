import {
  memo,
  type ReactNode,
  useCallback,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { IPC } from '#shared/ipc/channels';
import type { AppStatusReply } from '#shared/shell/replies';
import {
  AppContext,
  type AppContextValue,
  ASKED_AGAIN,
  type ChecklistItem,
  type LoggerStart,
  type ScreenKey,
} from '../common/app-context';
import { invokeMain } from '../common/client';
import { focusById, focusHeading } from '../common/focus';
import { KeepUnsaved } from '../common/keep-unsaved';
import { applyTheme } from '../common/theme';
import { PANELS, SCREENS } from '../screens';
import { notSetUpCount, readSetupFacts, requiredLeft, setupChecklistItems } from '../shell';
import { BeforeClosing } from './before-closing';
import { ScreenBoundary } from './boundary';
import { useWindowKeys } from './keys';
import { afterTheScreen, useOverdueCount } from './overdue';
import { Sidebar } from './sidebar';

interface WorkingFrameProps {
  status: AppStatusReply;
  concealed: boolean;
  onHide: () => void;
  notice: ReactNode;
}

/** The sidebar, the current screen, and the panels that open over any screen. */
export function WorkingFrame({ status, concealed, onHide, notice }: WorkingFrameProps) {
  const ready = status.status === 'ready';
  // Whenever `visit` changes, the frame reads the data of the sidebar again.
  const [{ screen, visit }, setPlace] = useState<{ screen: ScreenKey; visit: number }>({
    screen: 'roster',
    visit: 0,
  });
  const [setup, setSetup] = useState<ChecklistItem[] | null>(null);
  const [{ yearId, yearsBefore }, setYear] = useState({ yearId: null as string | null, yearsBefore: 0 });
  const [formsOverdue, countForms] = useOverdueCount('forms', yearId, visit);
  const [todosOverdue, countTodos] = useOverdueCount('admin', yearId, visit);
  const setupConsidered = useRef(false);

  const goTo = useCallback((to: ScreenKey, fieldId?: string) => {
    setPlace((now) => (now.screen === to ? now : { screen: to, visit: now.visit + 1 }));
    if (fieldId) focusById(fieldId);
  }, []);
  const goToFromSidebar = (to: ScreenKey) => {
    if (to !== screen) return goTo(to);
    dispatchEvent(new Event(ASKED_AGAIN));
    setPlace({ screen, visit: visit + 1 });
  };

  const readSetup = useCallback(() => {
    void readSetupFacts().then((facts) => {
      const items = setupChecklistItems(facts);
      setSetup(items);
      // Only once after the page has loaded: if something required is missing, opens the checklist, unless the teacher has
      // gone to another screen meanwhile.
      if (!setupConsidered.current && requiredLeft(items) > 0)
        setPlace((now) => (now.visit === 0 ? { screen: 'setup', visit: 1 } : now));
      setupConsidered.current = true;
    });
    invokeMain(IPC.yearList).then(
      ({ active }) =>
        setYear((now) => {
          const next = active?.id ?? null;
          if (next === now.yearId) return now;
          return { yearId: next, yearsBefore: now.yearsBefore + (now.yearId ? 1 : 0) };
        }),
      () => {},
    );
  }, []);

  // A layout effect asks before the screen is painted, because the first screen and the checklist wait for the answer.
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new visit is what makes it read again.
  useLayoutEffect(() => {
    if (ready) return afterTheScreen(visit > 0 && screen !== 'setup', readSetup);
  }, [ready, visit, readSetup]);

  // Reads the theme again with every new status, because a restore brings a theme of its own.
  useEffect(() => {
    if (status.status !== 'ready') return;
    invokeMain(IPC.settingsRead).then(
      ({ settings }) => applyTheme(settings['app.theme']),
      () => {},
    );
  }, [status]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each visit begins at the heading.
  useEffect(() => focusHeading(), [visit]);

  const panels = usePanels(ready, concealed, yearId);
  useWindowKeys({
    onHide: () => {
      // Escape belongs to a note while the teacher writes it. Once the note is only being saved, Escape hides the screen
      // again: somebody may stand at her desk.
      if (!panels.notes || !isWriting()) onHide();
    },
    onQuickNote: panels.askNote,
    onLogBehavior: panels.askLogger,
  });

  const frame = useMemo<AppContextValue>(
    () => ({
      status,
      setup,
      goTo,
      countAgain: (badge) => void { setup: readSetup, forms: countForms, admin: countTodos }[badge](),
    }),
    [status, setup, goTo, readSetup, countForms, countTodos],
  );

  return (
    <AppContext value={frame}>
      <div className="frame">
        <Sidebar
          current={screen}
          badges={{
            setup: setup
              ? { count: notSetUpCount(setup), of: 'not set up yet', quiet: requiredLeft(setup) === 0 }
              : undefined,
            forms: { count: formsOverdue, of: 'overdue' },
            admin: { count: todosOverdue, of: 'overdue' },
          }}
          appVersion={status.appVersion}
          backupTrouble={Boolean(status.backupTrouble)}
          onGoTo={goToFromSidebar}
          onQuickNote={panels.askNote}
          onLogBehavior={panels.askLogger}
          onHide={onHide}
        />
        {/* A new school year drops what was half typed on other screens. */}
        <KeepUnsaved era={yearsBefore} at={screen}>
          {/* Hides the first screen until `setup` is known. Otherwise the roster would flash up before the checklist. */}
          <main className={setup ? 'content' : 'content waiting'}>
            <div className={`page in-${screen}`}>
              {notice}
              <CurrentScreen screen={screen} />
            </div>
          </main>
        </KeepUnsaved>
      </div>
      {panels.drawn}
      <BeforeClosing />
    </AppContext>
  );
}

/** Memoized: renders again only when its own data changes, not with every render of the frame. */
const CurrentScreen = memo(function CurrentScreen({ screen }: { screen: ScreenKey }) {
  const { component: Component } = SCREENS[screen];
  return (
    <ScreenBoundary>
      <Component />
    </ScreenBoundary>
  );
});

interface Asked {
  turn: number;
  /** What the behavior logger starts with. Null for a quick note. */
  logger: LoggerStart | null;
}

/**
 * Opens quick notes and behavior loggers. Like the screen, they stay open under the privacy cover, with all that the teacher
 * has typed: the cover can appear by itself while she is away.
 */
function usePanels(ready: boolean, concealed: boolean, yearId: string | null) {
  const [open, setOpen] = useState<readonly Asked[]>([]);
  const turns = useRef(0);
  const { quickNote: QuickNote, behaviorLogger: BehaviorLogger } = PANELS;

  const ask = (logger: LoggerStart | null) => {
    if (!ready || concealed || isWriting()) return;
    turns.current += 1;
    const { current: turn } = turns;
    setOpen((others) => [...others, { turn, logger }]);
  };
  const drawn =
    ready &&
    open.map(({ turn, logger }) => {
      const onClose = () => setOpen((all) => all.filter((each) => each.turn !== turn));
      if (logger) return <BehaviorLogger key={turn} yearId={yearId} {...logger} onClose={onClose} />;
      const onLogBehavior = (start: LoggerStart) =>
        setOpen((all) => all.map((each) => (each.turn === turn ? { turn, logger: start } : each)));
      return <QuickNote key={turn} yearId={yearId} onClose={onClose} onLogBehavior={onLogBehavior} />;
    });
  return {
    drawn,
    notes: open.some(({ logger }) => !logger),
    askNote: () => ask(null),
    askLogger: () => ask({}),
  };
}

/**
 * Whether the teacher is still typing in the top panel. Then no other panel opens. Once she has sent the top one, the next
 * one opens above it, even if the sent one was refused or asks a question. Otherwise she would type on in the sent one.
 */
const isWriting = () =>
  [...document.querySelectorAll('.capture')]
    .at(-1)
    ?.querySelector('form:not([aria-busy], :has(.reason-line .reason:not(.soft)))') instanceof Element;
