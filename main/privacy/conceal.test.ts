import { beforeEach, describe, expect, it } from 'vitest';
import { ConcealController, type ConcealingEvent, type ConcealSettings } from './conceal';

let idle: number;
let sent: boolean[];
let tick: (() => void) | undefined;
let system: Map<ConcealingEvent, () => void>;

function cover(settings?: ConcealSettings) {
  return new ConcealController(
    {
      getIdleSeconds: () => idle,
      broadcast: (concealed) => sent.push(concealed),
      onSystemEvent: (event, listener) => system.set(event, listener),
      setInterval: (action) => {
        tick = action;
        return action;
      },
      clearInterval: (timer) => {
        if (timer === tick) tick = undefined;
      },
    },
    settings,
  );
}

beforeEach(() => {
  idle = 0;
  sent = [];
  tick = undefined;
  system = new Map();
});

describe('the privacy cover', () => {
  it('comes down once the computer has been idle long enough, and only the teacher takes it away', () => {
    const controller = cover();
    controller.start();
    idle = 599;
    tick?.();
    expect(controller.isConcealed).toBe(false);
    idle = 600;
    tick?.();
    expect(controller.concealReason).toBe('idle');

    idle = 0;
    tick?.();
    system.get('resume')?.();
    expect(controller.concealReason).toBe('idle');
    controller.reveal();
    controller.reveal();
    expect(controller.concealReason).toBeUndefined();
    expect(sent).toEqual([true, false]);
  });

  it.each(['lock-screen', 'suspend', 'resume', 'unlock-screen', 'shutdown'] as const)(
    'comes down on %s also when it does not come down by itself',
    (event) => {
      const controller = cover({ enabled: false, idleSeconds: 120 });
      controller.start();
      expect(tick).toBeUndefined();
      idle = 9999;
      controller.checkIdle();
      expect(controller.isConcealed).toBe(false);
      system.get(event)?.();
      expect(controller.concealReason).toBe(event);
    },
  );

  it('follows the settings while it runs', () => {
    const controller = cover();
    controller.start();
    const running = tick;
    idle = 130;
    controller.updateSettings({ idleSeconds: 120 });
    expect(tick).toBe(running);
    tick?.();
    expect(controller.isConcealed).toBe(true);

    controller.updateSettings({ enabled: false });
    expect(tick).toBeUndefined();
    expect(controller.isConcealed).toBe(true);
    controller.updateSettings({ enabled: true });
    expect(tick).toBeDefined();
  });
});
