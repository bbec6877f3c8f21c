import { afterAll, expect, test } from 'vitest';
import { closeBrowser, openPage } from '../testing/page';

afterAll(closeBrowser);

test('a hurried hand presses nothing that it does not mean', async () => {
  const { page } = await openPage('widgets');
  const light = page.getByRole('region', { name: 'light' });
  const button = (name: string) => light.getByRole('button', { name });

  // A word in a field, a tick that is taken away and set again, the next week.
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
  // Two quick taps of a finger on two things count as a double tap as well.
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
  // Of two that open a form, the second one does not send it.
  await page.keyboard.press('Escape');
  await page.keyboard.type('\n\n');
  expect(await focus.inputValue()).toBe('Room 12');
  // The form is sent by the first Enter of two. The second one comes as soon as the focus is back, and opens nothing.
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
  await page.keyboard.press('Enter');
  expect(await second.evaluate(({ pressed }) => pressed)).toBe(false);
  await button('Correct this class…').waitFor();

  // She is typing on, and a blank between two words presses nothing. One alone does.
  await page.keyboard.type('555 0102');
  expect(await focus.innerText()).toBe('Correct this class…');
  await page.keyboard.press('Tab');
  await page.keyboard.press('Shift+Tab');
  await page.keyboard.press('Space');
  expect(await focus.inputValue()).toBe('Room 12');
});
