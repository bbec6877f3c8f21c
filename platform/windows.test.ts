import { execFileSync } from 'node:child_process';
import { readdirSync, readFileSync, readlinkSync } from 'node:fs';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { builtProgram } from '../scripts/testing/ask';
import { openTestWindows, processesNaming, unlessGone } from './testing';
import type { PageCall, Window } from './types';

const PAGES = {
  'index.html': '<!doctype html><title>Page</title><script type="module" src="page.js"></script><body>',
  'page.js': 'globalThis.moduleRan = true',
  'report.html': '<!doctype html><title>Report</title><h1>Report card of Ada Okafor</h1>',
};

let windows: Awaited<ReturnType<typeof openTestWindows>>;
let main: Window;

beforeAll(async () => {
  await builtProgram();
  windows = await openTestWindows(PAGES);
  windows.rules.headers = (headers) => ({ ...headers, 'Content-Security-Policy': "connect-src 'none'" });
  main = windows.openWindow();
  await main.load(windows.address('index.html'));
});
afterAll(() => windows.close());

describe('the wire', () => {
  test('keeps absent, null, bytes and odd keys apart in both directions', async () => {
    windows.answerCalls(async ({ payload }) => payload);
    const result = await windows.run(
      main,
      `const sent = { nothing: null, absent: undefined, bytes: new Uint8Array([0, 255]), $: 5, list: [undefined, null] };
       const got = await wire.call('echo', sent);
       return { got, without: (await wire.call('echo')) === undefined, isBytes: got.bytes instanceof Uint8Array };`,
    );
    expect(result).toStrictEqual({
      got: { nothing: null, bytes: new Uint8Array([0, 255]), $: 5, list: [undefined, null] },
      without: true,
      isBytes: true,
    });
  });

  test('carries more in one call than the browser takes in one message', async () => {
    const size = 120 * 1024 * 1024;
    windows.answerCalls(async ({ payload }) => payload);
    const result = await windows.run(
      main,
      `const bytes = new Uint8Array(${size}).fill(1);
       bytes[${size - 1}] = 7;
       const got = await wire.call('echo', { bytes, text: 'ö'.repeat(1e6) });
       return [got.bytes.length, got.bytes[${size - 1}], got.text.length];`,
    );
    expect(result).toEqual([size, 7, 1e6]);
  }, 120_000);

  test('rejects a call whose answer cannot cross', async () => {
    windows.answerCalls(async () => 10n);
    expect(await windows.run(main, `return wire.call('sum')`)).toMatch(/BigInt/);
  });

  test('sends no result of a calculation that went wrong: as null it would empty a grade', async () => {
    const heard: PageCall[] = [];
    windows.answerCalls(async (call) => void heard.push(call));
    expect(await windows.run(main, `return wire.call('save', { scores: [{ earned: 0 / 0 }] })`)).toMatch(
      /NaN/,
    );
    expect(heard).toEqual([]);
  });

  test('holds an event until the page listens', async () => {
    const window = windows.openWindow('print');
    window.send('print:data', { copies: 2 });
    await window.load(windows.address('index.html'));
    expect(await windows.run(window, `return new Promise((got) => wire.on('print:data', got))`)).toEqual({
      copies: 2,
    });
    window.destroy();
  });

  test('still hears what a page says as it closes', async () => {
    const window = windows.openWindow();
    await window.load(windows.address('index.html'));
    const heard = new Promise((resolve) =>
      windows.answerCalls(async ({ from, channel }) => resolve([from, channel])),
    );
    await windows.run(window, `addEventListener('pagehide', () => void wire.call('last words'))`);
    window.destroy();
    expect(await heard).toEqual(['main', 'last words']);
  });
});

describe('a page', () => {
  test('shows every title, also one that stands for a moment', async () => {
    const titles: string[] = [];
    const stop = main.onTitle((title) => titles.push(title));
    await windows.run(main, `document.title = 'rendered'; document.title = 'Page';`);
    stop();
    expect(titles).toEqual(['rendered', 'Page']);
  });

  test('has its modules and its content policy, and nothing to connect with, in its frames neither', async () => {
    const result = await windows.run(
      main,
      `const frame = document.body.appendChild(document.createElement('iframe')).contentWindow;
       const policy = new Promise((seen) =>
         addEventListener('securitypolicyviolation', ({ originalPolicy }) => seen(originalPolicy)));
       fetch('page.js').catch(() => {});
       const leftovers = [globalThis, frame].flatMap((scope) =>
         ['RTCPeerConnection', 'webkitRTCPeerConnection', 'orvaneBinding'].filter((name) => name in scope));
       return { moduleRan, policy: await policy, leftovers };`,
    );
    expect(result).toEqual({ moduleRan: true, policy: "connect-src 'none'", leftovers: [] });
  });

  test('has the browser’s menu where it is typed into, and nowhere else', async () => {
    const result = await windows.run(
      main,
      `return ['textarea', 'input', 'p'].filter((tag) => document.body
         .appendChild(document.createElement(tag))
         .dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true })));`,
    );
    expect(result).toEqual(['textarea', 'input']);
  });

  test.each([
    ["{ key: 'p', ctrlKey: true }", true],
    ["{ key: 'r', ctrlKey: true }", true],
    ["{ key: 'C', ctrlKey: true, shiftKey: true }", true],
    ["{ key: 'F12' }", true],
    ["{ key: 'ArrowLeft', altKey: true }", true],
    ["{ key: 'c', ctrlKey: true }", false],
    ["{ key: 'ArrowLeft', ctrlKey: true }", false],
    ["{ key: 'p' }", false],
    ["{ key: 'з', code: 'KeyP', ctrlKey: true }", true],
    ["{ key: 'м', code: 'KeyV', ctrlKey: true }", false],
  ])('keeps the key %s from the browser: %s', async (key, kept) => {
    const press = `new KeyboardEvent('keydown', { ...${key}, cancelable: true })`;
    expect(await windows.run(main, `return !dispatchEvent(${press})`)).toBe(kept);
  });

  test.each([
    ['ф', 'KeyA', 'a'],
    ['٣', 'Digit3', '3'],
    ['é', 'Digit2', 'é'],
    ['№', 'Digit3', '№'],
  ])('hears the key %s (%s) as %s, except where it is typed', async (key, code, heard) => {
    const result = await windows.run(
      main,
      `const press = (on) => {
         const event = new KeyboardEvent('keydown', { key: '${key}', code: '${code}', bubbles: true });
         on.dispatchEvent(event);
         return event.key;
       };
       return [press(document.body), press(document.body.appendChild(document.createElement('input')))];`,
    );
    expect(result).toEqual([heard, key]);
  });

  test('opens no file that is dropped on it, and takes dragged text as ever', async () => {
    const result = await windows.run(
      main,
      `return [new File([''], 'letter.pdf'), 'some words'].map((dragged) => {
         const dataTransfer = new DataTransfer();
         if (typeof dragged === 'string') dataTransfer.setData('text/plain', dragged);
         else dataTransfer.items.add(dragged);
         return !dispatchEvent(new DragEvent('dragover', { dataTransfer, cancelable: true }));
       });`,
    );
    expect(result).toEqual([true, false]);
  });

  test('comes back when its process dies, and another window opens meanwhile', async () => {
    const window = windows.openWindow();
    await window.load(windows.address('index.html'));
    await windows.run(window, 'globalThis.before = true');
    const loadedAgain = new Promise<void>((resolve) => window.onReadyToShow(resolve));
    for (const id of processesNaming(windows.folder, '--type=renderer')) unlessGone(() => process.kill(id));
    const another = windows.openWindow();
    await Promise.all([loadedAgain, another.load(windows.address('index.html'))]);
    another.destroy();
    expect(await windows.run(window, `return 'before' in globalThis`)).toBe(false);
    window.destroy();
  });

  test.each([
    ['before it has come', 1],
    ['while it loads', 2],
  ])('is loaded once more when its process dies %s', async (_, request) => {
    const own = await openTestWindows(PAGES);
    let requests = 0;
    own.rules.headers = (headers) => {
      requests += 1;
      if (requests === request)
        for (const id of processesNaming(own.folder, '--type=renderer')) unlessGone(() => process.kill(id));
      return headers;
    };
    const window = own.openWindow();
    await window.load(own.address('index.html'));
    expect(await own.run(window, 'return moduleRan')).toBe(true);
    await own.close();
  });

  test('draws its document again when its process dies over it', async () => {
    const own = await openTestWindows(PAGES);
    let asked = 0;
    own.answerCalls(async () => {
      asked += 1;
      if (asked > 1) return 'drawn';
      for (const id of processesNaming(own.folder, '--type=renderer')) unlessGone(() => process.kill(id));
      return new Promise(() => {});
    });
    const paper = own.openWindow('print');
    await paper.load(own.address('index.html'));
    expect(await own.run(paper, `return wire.call('draw')`)).toBe('drawn');
    await own.close();
  });

  test('hears at once when the process of a frame apart has died', async () => {
    const earlier = processesNaming(windows.folder, '--type=renderer');
    await windows.run(
      main,
      `const frame = Object.assign(document.createElement('iframe'), { srcdoc: 'apart' });
       frame.sandbox.add('allow-scripts');
       const ready = new Promise((got) => addEventListener('message', got, { once: true }));
       document.body.append(frame);
       const { ports: [port] } = await ready;
       globalThis.death = new Promise((seen) => port.addEventListener('close', () => seen('died')));
       port.start();`,
    );
    for (const id of processesNaming(windows.folder, '--type=renderer'))
      if (!earlier.includes(id)) process.kill(id, 'SIGKILL');
    expect(await windows.run(main, 'return death')).toBe('died');
  });

  test('cannot be a file outside the pages, nor go or open anything on its own', async () => {
    const window = windows.openWindow();
    await expect(window.load('file:///etc/hostname')).rejects.toThrow('could not be loaded');
    await window.load(windows.address('index.html'));
    window.lockNavigation(() => false);
    await windows.run(window, `location.href = 'report.html'; open('report.html')`);
    expect(await windows.run(window, 'return document.title')).toBe('Page');
    window.destroy();
  });
});

test('a document becomes a PDF with real text, and is not printed any more once its window has gone', async () => {
  const paper = windows.openWindow('print');
  await paper.load(windows.address('report.html'));
  const pdf = await paper.printToPDF({ pageSize: 'Letter', marginInches: 0.5, printBackground: true });
  const text = execFileSync('pdftotext', ['-', '-'], { input: pdf, encoding: 'utf8' });
  expect(text).toContain('Report card of Ada Okafor');
  const printed = paper.print({ silent: false, printBackground: true });
  paper.destroy();
  expect(await printed).toEqual({ success: false });
});

test('the projector fills the second display', async () => {
  const displays = await windows.displays();
  const fills = Promise.resolve(displays.find((display) => !display.primary && !display.internal));
  const projector = windows.openWindow('projector', 720, fills);
  await projector.load(windows.address('index.html'));
  await expect
    // Not the inner size: a headless browser shows its tabs even in full screen.
    .poll(() => windows.run(projector, 'return [screenX, outerWidth, outerHeight]'))
    .toEqual([1600, 1920, 1080]);
  projector.destroy();
});

test('the display that holds the teacher’s window is no wall', async () => {
  const own = await openTestWindows(PAGES);
  const [, second] = await own.displays();
  const window = own.openWindow('main', 860, Promise.resolve(second));
  await window.load(own.address('index.html'));
  await expect.poll(async () => (await own.displays()).map(({ internal }) => internal)).toEqual([true, true]);
  await own.close();
});

test('a window too high for its display fills it', async () => {
  const window = windows.openWindow('main', 990);
  await window.load(windows.address('index.html'));
  await expect.poll(() => windows.run(window, 'return [outerWidth, outerHeight]')).toEqual([1600, 1000]);
  window.destroy();
});

test('a document does not stay in memory once its window has gone', async () => {
  setFlagsFromString('--expose-gc');
  const collectGarbage = runInNewContext('gc');
  async function draw() {
    const window = windows.openWindow('print');
    await window.load(windows.address('report.html'));
    const pdf = await window.printToPDF({ pageSize: 'Letter', marginInches: 0.5, printBackground: true });
    window.destroy();
    return new WeakRef(pdf);
  }
  const drawn = await draw();
  const isKept = () => {
    collectGarbage();
    return drawn.deref() !== undefined;
  };
  await expect.poll(isKept).toBe(false);
});

test('no process of the browsers has a socket to or from anywhere', () => {
  const inUse = ['tcp', 'tcp6', 'udp', 'udp6'].flatMap((kind) =>
    readFileSync(`/proc/net/${kind}`, 'utf8')
      .split('\n')
      .map((line) => `socket:[${line.trim().split(/\s+/)[9]}]`),
  );
  const open = processesNaming(windows.folder)
    .flatMap(
      (id) => unlessGone(() => readdirSync(`/proc/${id}/fd`))?.map((file) => `/proc/${id}/fd/${file}`) ?? [],
    )
    .map((path) => unlessGone(() => readlinkSync(path)) ?? '');
  expect(open.some((link) => link.startsWith('socket:'))).toBe(true);
  expect(open.filter((link) => inUse.includes(link))).toEqual([]);
});

test('a browser that is killed takes its windows with it, leaves no process, and a new window opens again', async () => {
  const { folder, address, ...others } = await openTestWindows(PAGES);
  const window = others.openWindow();
  await window.load(address('index.html'));
  const closed = new Promise<void>((resolve) => others.onAllClosed(resolve));
  const helpers = processesNaming(folder, '--type=');
  const browser = processesNaming(folder, '--remote-debugging-pipe').find((id) => !helpers.includes(id));
  process.kill(Number(browser), 'SIGKILL');
  await closed;
  expect(window.isDestroyed()).toBe(true);
  await expect.poll(() => processesNaming(folder)).toEqual([]);

  await others.openWindow().load(address('index.html'));
  await others.close();
  expect(processesNaming(folder)).toEqual([]);
});
