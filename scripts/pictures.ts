import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, readdirSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { parseArgs } from 'node:util';
import type { Page } from 'playwright-core';
import type { Channel } from '#shared/ipc/channels';
import type { Payload, Reply } from '#shared/ipc/contract';
import { type Program, startProgram } from '../e2e/harness';
import { accessibilityFaults } from '../renderer/testing/accessibility';

/** Takes pictures of the program in its sample year, for `npm run look`. See `scripts/look.mjs` for the options. */

interface View {
  size: string;
  dark: boolean;
}

const { values: wish, positionals } = parseArgs({
  allowPositionals: true,
  options: {
    dark: { type: 'boolean', default: false },
    size: { type: 'string', default: '1280x860' },
    every: { type: 'boolean' },
    empty: { type: 'boolean' },
    paper: { type: 'string' },
  },
});
const VIEWS: [View, ...View[]] = wish.every
  ? [
      { size: '1024x700', dark: false },
      { size: '1024x700', dark: true },
      { size: '1920x1080', dark: false },
      { size: '1920x1080', dark: true },
    ]
  : [{ size: wish.size, dark: wish.dark }];
const FOLDER = resolve('screens');
const PATIENCE_MS = 8000;

async function drawScreens([screen = 'roster', ...steps]: string[]): Promise<string[]> {
  const { page } = program;
  page.setDefaultTimeout(PATIENCE_MS);
  await show(page, VIEWS[0]);

  const entries = page.locator('nav .nav button');
  const names = await entries.locator('.word').allTextContents();
  const chosen = names.filter((name) => screen === 'all' || plain(name).startsWith(plain(screen)));
  if (chosen.length === 0) throw new Error(`No screen is called “${screen}”. There are: ${names.join(', ')}`);

  const pictures: string[] = [];
  for (const name of screen === 'all' ? chosen : chosen.slice(0, 1)) {
    await entries.nth(names.indexOf(name)).click();
    await settled(page);
    for (const step of steps) pictures.push(...(await take(page, step)));
    for (const view of VIEWS) {
      await show(page, view);
      const path = join(FOLDER, `${fileName(name, ...steps, view.dark ? 'dark' : '', view.size)}.png`);
      await page.screenshot({ path, animations: 'disabled' });
      pictures.push(path);
    }
    pictures.push(...(await accessibilityFaults(page)).map((fault) => `${name}: ${fault}`));
  }
  return pictures;
}

/** Starts the program without any data. Completes first run by calls, not on its screens. */
async function startEmpty(): Promise<Program> {
  const program = await startProgram();
  await ask(program, 'firstrun:create', { passphrase: 'a window seat by the radiator' });
  await ask(program, 'firstrun:acknowledge-card', { acknowledged: true, withoutPrinting: true });
  await program.page.reload();
  return program;
}

async function show(page: Page, { dark, size }: View): Promise<void> {
  const [width = 0, height = 0] = size.split('x').map(Number);
  await page.setViewportSize({ width, height });
  await page.emulateMedia({ colorScheme: dark ? 'dark' : 'light' });
  await settled(page);
}

/** Presses what has this name, or fills in a field for `Name=text`. If that saves a document, returns pictures of it. */
async function take(page: Page, step: string): Promise<string[]> {
  const [, field, text = ''] = /^([^=]+)=(.*)$/s.exec(step) ?? [];
  const asked = program.asked.length;
  const pdf = offered ?? join(program.home, `${fileName(step)}.pdf`);
  if (!offered) program.choose(pdf);
  offered = pdf;
  const place = page.locator('main, [role=dialog]');
  if (field) {
    const control = place.getByLabel(field).first();
    const isChoice = await control.evaluate((element) => element instanceof HTMLSelectElement);
    await (isChoice ? control.selectOption(text) : control.fill(text));
  } else {
    const controls = (['button', 'tab', 'link', 'checkbox', 'radio'] as const).map((role) =>
      place.getByRole(role, { name: step }),
    );
    const any = controls.reduce((all, next) => all.or(next), place.getByText(step, { exact: true }));
    await any
      .filter({ visible: true })
      .first()
      .click()
      .catch(() => nothingCalled(page, step));
  }
  await settled(page);
  if (program.asked.length === asked) return [];
  offered = undefined;
  return toPictures(pdf, fileName(step));
}

/** The path for the next document that a step saves. */
let offered: string | undefined;

async function nothingCalled(page: Page, name: string): Promise<never> {
  const path = join(FOLDER, 'failed.png');
  await page.screenshot({ path });
  const controls = page
    .locator('main, [role=dialog]')
    .locator('button, [role=tab], a')
    .filter({ visible: true });
  const names = (await controls.allInnerTexts()).map((text) => text.trim());
  throw new Error(`Nothing can be pressed that is called “${name}”. There are: ${names.join(', ')}\n${path}`);
}

/** Draws a document for the first class, with its first child and its first subject. `name=value` chooses something else. */
async function drawPaper(templateId: string, wanted: string[]): Promise<string[]> {
  const { active } = await ask(program, 'year:list');
  const yearId = active?.id ?? '';
  const { periods } = await ask(program, 'year:periods', { yearId });
  const sectionId = (await ask(program, 'section:list', { yearId })).sections[0]?.id ?? '';
  const { subjects } = await ask(program, 'subject:list', { sectionId });
  const { students } = await ask(program, 'roster:list', { sectionId });
  const { collections } = await ask(program, 'money:collections', { yearId });
  const { deposits } = await ask(program, 'money:deposits', { yearId });
  const { forms } = await ask(program, 'forms:list', { yearId, asOf: active?.end_date ?? '' });
  const given = Object.fromEntries(wanted.map((pair) => pair.split('=')));
  const { child, ...others } = given;
  const student = students.find(({ first_name, last_name }) =>
    `${first_name} ${last_name}`.includes(child ?? ''),
  );
  const pdf = join(program.home, `${templateId}.pdf`);
  program.choose(pdf);
  await ask(program, 'print:template', {
    templateId,
    params: {
      yearId,
      sectionId,
      studentId: student?.id ?? '',
      subjectId: subjects[0]?.id ?? '',
      gradingPeriodId: periods[0]?.id ?? '',
      collectionId: collections[0]?.id ?? '',
      depositId: deposits[0]?.id ?? '',
      formId: forms[0]?.id ?? '',
      ...others,
    },
    destination: 'save',
  });
  return toPictures(pdf, fileName(templateId, ...wanted));
}

async function toPictures(pdf: string, name: string): Promise<string[]> {
  for (let patience = PATIENCE_MS; !existsSync(pdf); patience -= 50) {
    if (patience < 0) throw new Error('No document was saved.');
    await new Promise((resolve) => setTimeout(resolve, 50));
  }
  execFileSync('pdftoppm', ['-png', '-r', '70', pdf, join(FOLDER, name)]);
  return readdirSync(FOLDER)
    .filter((file) => file.startsWith(`${name}-`) && /^\d+\.png$/.test(file.slice(name.length + 1)))
    .map((file) => join(FOLDER, file));
}

async function ask<C extends Channel>(program: Program, channel: C, payload?: Payload<C>): Promise<Reply<C>> {
  const reply = await program.call(channel, payload);
  if (!reply.ok) throw new Error(reply.error);
  return reply.data as Reply<C>;
}

/** Waits for the fonts, and until nothing has changed for 250 ms. Gives up after 2 seconds: a clock may be running. */
async function settled(page: Page): Promise<void> {
  await page.evaluate(async () => {
    await document.fonts.ready;
    await new Promise<void>((resolve) => {
      const done = () => {
        observer.disconnect();
        resolve();
      };
      setTimeout(done, 2000);
      let rest = setTimeout(done, 250);
      const observer = new MutationObserver(() => {
        clearTimeout(rest);
        rest = setTimeout(done, 250);
      });
      observer.observe(document, { subtree: true, childList: true, attributes: true, characterData: true });
    });
  });
}

const plain = (name: string) => name.toLowerCase().replace(/[^a-z]/g, '');

function fileName(...words: string[]): string {
  const name = words.filter(Boolean).join(' ').toLowerCase();
  return name.replace(/[^\p{L}\p{N}]+/gu, '-').slice(0, 100);
}

mkdirSync(FOLDER, { recursive: true });
const program = await (wish.empty ? startEmpty() : startProgram({ sample: 'looking' }));
try {
  const pictures = wish.paper ? await drawPaper(wish.paper, positionals) : await drawScreens(positionals);
  console.log(pictures.join('\n'));
} catch (error) {
  console.error(error instanceof Error ? error.message : error);
  process.exitCode = 1;
} finally {
  await program.quit();
}
