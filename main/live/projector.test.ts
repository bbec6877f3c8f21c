/*
 * Tests the choice of display and the life of the projector's window without a real desktop.
 * `projectorWith` builds a controller on fake windows and returns the lists and spies in which the
 * fakes record what happened. The tests then open, close and move the window in different orders,
 * also while its page is loading, and check how many windows were made, which still stand and who
 * was told.
 */
import { expect, it, vi } from 'vitest';
import type { Display, Window } from '../../platform/types';
import { externalDisplay, PresentationController } from './projector';

const bounds = { x: 0, y: 0, width: 1920, height: 1080 };
/**
 * The flags are read out of the name. “A with her window” keeps the id “A” and the same bounds but
 * counts as internal, so the controller's comparison text stays the same while the display is no
 * longer one for the projector.
 */
const display = (name: string): Display => ({
  id: name.replace(' with her window', ''),
  primary: name.includes('primary'),
  internal: /panel|her window/.test(name),
  bounds,
});

it.each([
  [['primary', 'panel', 'A', 'B'], 'A'],
  [['primary panel', 'A'], 'A'],
  [['primary', 'panel'], undefined],
  [['primary'], undefined],
])('of the displays %j the projector takes %s', (ids, expected) => {
  expect(externalDisplay(ids.map(display))?.id).toBe(expected);
});

function projectorWith(loadRoute: () => Promise<void>, ids = ['primary']) {
  const windows: Window[] = [];
  const filled: (string | undefined)[] = [];
  const createWindow = (fills: Promise<Display | undefined>) => {
    let destroyed = false;
    let closed = () => {};
    // The controller passes a promise, because the window is made before the displays are known.
    // The id is recorded once that promise resolves, and `undefined` stands for a normal window.
    fills.then((found) => filled.push(found?.id));
    const window = {
      onClosed: (listener: () => void) => {
        closed = listener;
      },
      show: vi.fn(),
      send: vi.fn(),
      destroy: () => {
        destroyed = true;
        // The listener runs inside `destroy`, so the controller must have let go of the window
        // before it destroys it. Otherwise its own closing would be reported as one by hand.
        closed();
      },
      isDestroyed: () => destroyed,
    } as unknown as Window;
    windows.push(window);
    return window;
  };
  const told = { focusMainWindow: vi.fn(), onClosedByHand: vi.fn() };
  // `ids` is read again at each call, so a test can plug displays in and out by changing the array
  // in place.
  const deps = { createWindow, loadRoute, displays: async () => ids.map(display), ...told };
  return { ...deps, windows, filled, projector: new PresentationController(deps) };
}

it('opens one window however often it is asked, and with one display leaves it a window', async () => {
  const { projector, windows, filled } = projectorWith(async () => {});
  // The second call comes before the first has finished. The controller has already stored its
  // window by then, so both calls get the same promise.
  await Promise.all([projector.open(), projector.open()]);
  await projector.open();
  expect(windows).toHaveLength(1);
  expect(windows[0]?.show).toHaveBeenCalled();
  expect(filled).toEqual([undefined]);
  expect(windows[0]?.send).toHaveBeenCalledExactlyOnceWith('presentation:render', {
    surface: 'blank',
    blank: true,
  });
});

it.each([
  [['primary', 'A'], 1],
  [['primary'], 0],
])(
  'with the displays %j the keyboard goes back to the teacher only where her window hides no wall',
  async (ids, times) => {
    const { projector, focusMainWindow } = projectorWith(async () => {}, ids);
    await projector.open();
    expect(focusMainWindow).toHaveBeenCalledTimes(times);
  },
);

it('says so when its window was closed by hand, and only then', async () => {
  const { projector, windows, onClosedByHand } = projectorWith(async () => {});
  await projector.open();
  projector.close();
  expect(onClosedByHand).not.toHaveBeenCalled();
  await projector.open();
  windows[1]?.destroy();
  expect(onClosedByHand).toHaveBeenCalledOnce();
  expect(projector.isOpen()).toBe(false);
});

it('puts an open wall up again once its projector is back, and leaves it alone otherwise', async () => {
  const ids = ['primary', 'A'];
  const { projector, windows, filled, onClosedByHand } = projectorWith(async () => {}, ids);
  // With no window up, a change of displays must not open one.
  await projector.displaysChanged();
  await projector.open();
  const moved = [
    ['primary', 'A with her window'],
    ['primary', 'A'],
  ];
  // The first two steps leave the comparison text as it was. With the primary display alone there
  // is no place for the wall, but the new text is stored, so the return of A counts as a change
  // and brings the second window. The last step changes nothing.
  for (const now of [...moved, ['primary'], ['primary', 'A'], ['primary', 'A']]) {
    ids.splice(0, ids.length, ...now);
    // Both calls start from the same old window. When A is back, the first replaces it, and the
    // second sees that the window is another one and stops.
    await Promise.all([projector.displaysChanged(), projector.displaysChanged()]);
  }
  expect(filled).toEqual(['A', 'A']);
  expect(windows.map((window) => window.isDestroyed())).toEqual([true, false]);
  expect(projector.isOpen()).toBe(true);
  expect(onClosedByHand).not.toHaveBeenCalled();
});

it('is closed after a page that did not load, tells everybody who asked, and can be opened again', async () => {
  const load = vi.fn(async () => {}).mockRejectedValueOnce(new Error('no page'));
  const { projector, windows } = projectorWith(load);
  // Both callers share one promise, so the single failed load rejects both. The next load
  // succeeds.
  const answers = await Promise.allSettled([projector.open(), projector.open()]);
  expect(answers.map(({ status }) => status)).toEqual(['rejected', 'rejected']);
  expect(projector.isOpen()).toBe(false);

  await projector.open();
  expect(windows.map((window) => window.isDestroyed())).toEqual([true, false]);
});

it('closed while its page still loads, it is closed, and nothing has failed', async () => {
  // The window is already destroyed when the load fails, so the controller swallows the error and
  // `open` resolves.
  const { projector } = projectorWith(async () => {
    projector.close();
    throw new Error('file:///presentation.html did not load');
  });
  await projector.open();
  expect(projector.isOpen()).toBe(false);
});
