import { type Browser, chromium, type Page } from 'playwright-core';
import type { Assignment, GradeGridData } from '#shared/gradebook/replies';
import { DEFAULT_LETTER_SCALE } from '#shared/grades/scales';
import type { Figure } from './figure';
import { openMainPage } from './page';

const CHILDREN = 35;
const ASSIGNMENTS = 60;

/** The answers to the page's calls are prepared here, because only the page is measured, without the main process. */
const year = { id: 'year', label: '2026–27', start_date: '2026-09-01', end_date: '2027-06-30' };
const students = Array.from({ length: CHILDREN }, (_, child) => ({
  id: `child-${child}`,
  first_name: `Child ${child}`,
  last_name: 'Bench',
  preferred_name: null,
}));
const assignments = Array.from(
  { length: ASSIGNMENTS },
  (_, sort): Assignment => ({
    id: `work-${sort}`,
    subject_id: 'math',
    category_id: `category-${sort % 3}`,
    grading_period_id: 'q1',
    name: `Work ${sort}`,
    assigned_date: '2026-09-10',
    due_date: '2026-09-10',
    points_possible: 2000,
    description: null,
    sort,
  }),
);
const grid: GradeGridData = {
  subjectId: 'math',
  scale: DEFAULT_LETTER_SCALE,
  config: {
    mode: 'weighted-categories',
    missingCountsAsZero: true,
    categories: [0, 1, 2].map((id) => ({
      id: `category-${id}`,
      name: `Category ${id}`,
      weight: 3000,
      dropLowest: 1,
    })),
  },
  students,
  assignments,
  cells: assignments.flatMap(({ id: assignmentId, sort }) =>
    students.map(({ id: studentId }, child) => {
      const earned = ((sort * 7 + child * 13) % 20) * 100;
      return { assignmentId, studentId, earned, status: null, late: false };
    }),
  ),
  studentGrades: [],
  assignmentStats: [],
};
const ANSWERS = {
  'app:status': { status: 'ready', appVersion: '', concealed: false },
  'settings:read': { settings: {} },
  'year:list': { years: [year], active: year, removed: [] },
  'year:periods': { periods: [{ ...year, id: 'q1', label: 'Q1' }] },
  'section:list': { sections: [{ id: 'room', name: 'Room 12' }], removed: [] },
  'subject:list': { subjects: [{ id: 'math', name: 'Math', sort: 0 }] },
  'grade:grid': grid,
  'grade:set-scores': { written: 1 },
  'grade:removed-assignments': { assignments: [] },
};

export async function openGrid(browser: Browser): Promise<Page> {
  const page = await browser.newPage({ viewport: { width: 1280, height: 860 } });
  await page.addInitScript((answers: Record<string, unknown>) => {
    const invoke = async (channel: string) =>
      channel in answers ? { ok: true, data: answers[channel] } : { ok: false, error: 'Not here.' };
    Object.assign(window, { pellwick: { events: {}, invoke, on: () => () => {} } });
  }, ANSWERS);
  await openMainPage(page);
  await page.getByRole('button', { name: 'Gradebook' }).click();
  await page.getByRole('grid').focus();
  return page;
}

async function openField(browser: Browser): Promise<Page> {
  const page = await browser.newPage();
  await page.setContent('<input>');
  await page.locator('input').focus();
  return page;
}

/** Types scores. Returns the 95th percentile of the time from a key to the end of its frame, in milliseconds. */
export async function typeScores(page: Page): Promise<number> {
  await page.evaluate(() => {
    const times: number[] = [];
    Object.assign(window, { times });
    const { port1, port2 } = new MessageChannel();
    const pressed: number[] = [];
    port1.onmessage = () => {
      const now = performance.now();
      for (const key of pressed.splice(0)) times.push(now - key);
    };
    addEventListener(
      'keydown',
      (event) => {
        pressed.push(event.timeStamp);
        requestAnimationFrame(() => port2.postMessage(null));
      },
      true,
    );
  });
  for (let score = 0; score < 150; score += 1) {
    for (const key of [...String(10 + (score % 10)), score % CHILDREN === CHILDREN - 1 ? 'Tab' : 'Enter']) {
      await page.keyboard.press(key);
    }
  }
  const times = await page.evaluate(() => (window as unknown as { times: number[] }).times);
  times.sort((a, b) => a - b);
  return times[Math.floor(times.length * 0.95)] ?? 0;
}

export async function withBrowser<T>(measure: (browser: Browser) => Promise<T>): Promise<T> {
  const browser = await chromium.launch({
    executablePath: '/usr/lib/chromium/chromium',
    // Shows each frame as soon as it is ready, so that the wait for the screen's next refresh is not measured.
    args: ['--disable-frame-rate-limit', '--disable-gpu-vsync'],
  });
  try {
    return await measure(browser);
  } finally {
    await browser.close();
  }
}

export default (): Promise<Figure[]> =>
  withBrowser(async (browser) => [
    {
      what: `Key to frame in a grid of ${CHILDREN} × ${ASSIGNMENTS}, 95th percentile`,
      value: await typeScores(await openGrid(browser)),
      yardstick: { what: 'one field on an empty page', value: await typeScores(await openField(browser)) },
      mark: { atMost: 16 },
    },
  ]);
