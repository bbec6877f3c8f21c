import type { Page } from 'playwright-core';
import { afterAll, expect, test } from 'vitest';
import { closeBrowser, openPage } from '../../testing/page';

afterAll(closeBrowser);

/** Presses with a chosen time between them. On a busy computer, two presses of Playwright can be too far apart. */
async function handOf(page: Page) {
  const hand = await page.context().newCDPSession(page);
  let at = Date.now() / 1000;
  const after = (ms: number) => {
    at += ms / 1000;
    return { timestamp: at };
  };
  const enter = async (ms: number) => {
    const key = { key: 'Enter', windowsVirtualKeyCode: 13, ...after(ms) };
    await hand.send('Input.dispatchKeyEvent', { type: 'keyDown', text: '\r', ...key });
    await hand.send('Input.dispatchKeyEvent', { type: 'keyUp', ...key });
  };
  return { hand, after, enter };
}

test('a hurried hand presses nothing that it does not mean', async () => {
  const { page } = await openPage('widgets');
  const light = page.getByRole('region', { name: 'light' });
  const button = (name: string) => light.getByRole('button', { name });

  // A double click selects a word in a text, and counts as two clicks on “Next week”. On a check box it counts as one.
  const note = light.getByLabel('Note', { exact: true });
  await note.fill('Read');
  await note.dblclick({ position: { x: 20, y: 15 } });
  await page.keyboard.type('Wrote');
  expect(await note.inputValue()).toBe('Wrote');
  const homeroom = light.getByLabel('Self-contained homeroom');
  await homeroom.dblclick();
  expect(await homeroom.isChecked()).toBe(false);
  await light.getByText('Self-contained homeroom').dblclick();
  expect(await homeroom.isChecked()).toBe(true);
  // To the browser, two quick taps of a finger are a double tap, even on two different things. Both have to count.
  await homeroom.click();
  await light.getByRole('tab', { name: 'ELA' }).hover();
  await page.mouse.down({ clickCount: 2 });
  await page.mouse.up({ clickCount: 2 });
  expect(await light.getByRole('tab', { name: 'ELA', selected: true }).count()).toBe(1);
  const week = light.getByText(/^Week \d+$/).first();
  const before = Number((await week.innerText()).slice(5));
  await button('Next week →').first().dblclick();
  expect(await week.innerText()).toBe(`Week ${before + 2}`);

  const focus = page.locator(':focus');
  await button('Correct this class…').dblclick();
  expect(await focus.inputValue()).toBe('Room 12');
  // Enter is pressed twice. The first one opens the form, and the second one must not send it.
  await page.keyboard.press('Escape');
  const { enter } = await handOf(page);
  await enter(1000);
  await enter(50);
  expect(await focus.inputValue()).toBe('Room 12');
  // Enter is pressed twice again. The first one sends the form. The second one comes as soon as the button has the focus
  // again, and must not open the form once more.
  const second = await page.evaluateHandle(() => {
    const enter = new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true });
    const press = (button: EventTarget | null) => button?.dispatchEvent(enter);
    const pressed = new Promise<boolean | undefined>((isMeant) => {
      document.addEventListener('focusin', ({ target }) => setTimeout(() => isMeant(press(target))), {
        once: true,
      });
    });
    return { pressed };
  });
  await enter(1000);
  expect(await second.evaluate(({ pressed }) => pressed)).toBe(false);
  await button('Correct this class…').waitFor();

  // While the teacher types on, a space between two words does not press the focused button. A space alone does.
  await page.keyboard.type('555 0102');
  expect(await focus.innerText()).toBe('Correct this class…');
  await page.keyboard.press('Tab');
  await page.keyboard.press('Shift+Tab');
  await page.keyboard.press('Space');
  expect(await focus.inputValue()).toBe('Room 12');
});

test('what she presses again after a moment is meant, unless it has only just opened', async () => {
  const { page } = await openPage('widgets');
  const light = page.getByRole('region', { name: 'light' });
  // `openPage` gives all pointer events the same time. Here each press needs its own.
  await page.evaluate(() => Reflect.deleteProperty(PointerEvent.prototype, 'timeStamp'));
  const { hand, after, enter } = await handOf(page);

  const tick = light.getByLabel('Self-contained homeroom');
  await tick.scrollIntoViewIfNeeded();
  let { x, y } = (await tick.boundingBox()) ?? { x: 0, y: 0 };
  const mouse = (type: 'mousePressed' | 'mouseReleased', ms: number) =>
    hand.send('Input.dispatchMouseEvent', {
      type,
      ...{ x: x + 5, y: y + 5, button: 'left', clickCount: 2 },
      ...after(ms),
    });
  const isAtWork = (disabled: boolean) =>
    tick.evaluate((box, is) => void Object.assign(box, { disabled: is }), disabled);
  for (const [ms, isTicked, isStillAtWork] of [
    [1000, false],
    [350, true],
    [120, true],
    [1000, false],
    [200, false, 'as she presses, and done before she lets go'],
  ] as const) {
    if (isStillAtWork) await isAtWork(true);
    await mouse('mousePressed', ms);
    if (isStillAtWork) await isAtWork(false);
    await mouse('mouseReleased', 30);
    expect(await tick.isChecked(), `${ms} ms later`).toBe(isTicked);
  }

  const focus = page.locator(':focus');
  const opener = light.getByRole('button', { name: 'Correct this class…' });
  await opener.focus();
  await enter(1000);
  await enter(450);
  expect(await focus.inputValue()).toBe('Room 12');
  // This Enter sends and closes the form. The next one is meant, and opens it again.
  await enter(1000);
  await opener.and(focus).waitFor();
  await enter(350);
  expect(await focus.inputValue()).toBe('Room 12');

  // “Pin” appears in place of “Start”. The first press on it is ignored, and the second one counts. Then it is “Unpin”, and
  // the teacher can undo a mistake.
  await page.evaluate(() => {
    const [start, pin] = [document.createElement('button'), document.createElement('button')];
    [start.textContent, pin.textContent] = ['Start', 'Pin'];
    start.onclick = () => start.replaceWith(pin);
    pin.onclick = () => {
      pin.textContent = pin.textContent === 'Pin' ? 'Unpin' : 'Pin';
    };
    document.body.replaceChildren(start);
  });
  const pin = page.locator('body > button');
  ({ x, y } = (await pin.boundingBox()) ?? { x, y });
  for (const [ms, name, movesAway] of [
    [1000, 'Pin'],
    [400, 'Pin'],
    [400, 'Unpin'],
    [350, 'Pin'],
    [120, 'Pin'],
    [350, 'Unpin', 'before she lets go'],
  ] as const) {
    await mouse('mousePressed', ms);
    if (movesAway) await pin.evaluate((button) => button.style.setProperty('translate', '0 5em'));
    await mouse('mouseReleased', 30);
    expect(await pin.innerText(), `${ms} ms later`).toBe(name);
  }
});
