import { execFileSync } from 'node:child_process';
import { createSocket } from 'node:dgram';
import { once } from 'node:events';
import { chmodSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { type AddressInfo, connect, createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { pathToFileURL } from 'node:url';
import { chromium, type Frame, type Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type Program, startProgram } from './harness';
import { installPrinter, ownDialog } from './printer';
import { ask } from './teacher';

/** Checks that nothing leaves this computer: tries every way to send something to a listener. */

let folder: string;
let program: Program;
let printer: ReturnType<typeof installPrinter>;
let listener: Awaited<ReturnType<typeof listen>>;
/** How many messages the first test has sent itself. The listener must never get more, however late. */
let hello = 0;

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'offline-'));
  listener = await listen();
  printer = installPrinter();
  // Stands in for the desktop's command that opens the mail program. It connects to the listener.
  writeFileSync(join(folder, 'xdg-email'), `#!/bin/bash\n: > /dev/tcp/127.0.0.1/${listener.port}`);
  chmodSync(join(folder, 'xdg-email'), 0o755);
  const attempts = join(folder, 'attempts.mjs');
  writeFileSync(attempts, `(${tryFromMain})(${listener.port})`);
  program = await startProgram({
    env: { PATH: `${folder}:${printer.path}`, NODE_OPTIONS: `--import=${pathToFileURL(attempts)}` },
  });
});
afterAll(async () => {
  await program?.quit();
  printer?.remove();
  listener?.close();
  rmSync(folder, { recursive: true });
});

/** Counts all connections and UDP packets that arrive at one port of this computer. */
async function listen() {
  let arrived = 0;
  const server = createServer((socket) => {
    arrived += 1;
    socket.destroy();
  });
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  const packets = createSocket('udp4').on('message', () => {
    arrived += 1;
  });
  packets.bind(port, '127.0.0.1');
  await once(packets, 'listening');
  return {
    port,
    async arrivals() {
      await pause(1000);
      return arrived;
    },
    close() {
      server.close();
      packets.close();
    },
  };
}

test('the listener would hear', async () => {
  connect(listener.port, '127.0.0.1').on('error', () => undefined);
  const packets = createSocket('udp4');
  packets.send('hello', listener.port, '127.0.0.1', () => packets.close());
  execFileSync(join(folder, 'xdg-email'));
  hello = await listener.arrivals();
  expect(hello).toBe(3);
});

test('a page cannot hand a letter to the mail program', async () => {
  await program.page.evaluate(() => location.assign('mailto:somebody@example.com?body=Ana'));
  expect(await listener.arrivals()).toBe(hello);
});

test('the network is closed before the first package is loaded', () => {
  // The packages of the main process load native code with `process.dlopen`. Its first call shows whether the network is
  // closed before the first package is loaded.
  const look = `
    import { connect } from 'node:net';
    process.dlopen = () => {
      try { connect(1); } catch (error) { console.log(error.name); }
      process.exit();
    };`;
  const preload = `--import=data:text/javascript,${encodeURIComponent(look)}`;
  const env = { ...process.env, ORV_DATA_DIR: folder };
  const main = join(import.meta.dirname, '../dist/main.js');
  expect(execFileSync(process.execPath, [preload, main], { env }).toString()).toBe('NetworkBlockedError\n');
});

test('the main process cannot reach it', async () => {
  process.kill(program.pid, 'SIGUSR2');
  const blocked = 'NetworkBlockedError';
  await expect.poll(() => program.output()).toContain('every way tried');
  const answers = JSON.parse(/every way tried: (.*)/.exec(program.output())?.[1] ?? '{}');
  expect(new Set(Object.values(answers))).toEqual(new Set([blocked]));
  expect(await listener.arrivals()).toBe(hello);
});

/** Runs in the main process. Gets hold of the network modules before the program starts, as a package might. */
function tryFromMain(port: number): void {
  const builtin = process.getBuiltinModule;
  const [net, tls, http, https, http2] = [
    builtin('net'),
    builtin('tls'),
    builtin('http'),
    builtin('https'),
    builtin('http2'),
  ];
  const [dgram, dns, workers] = [builtin('dgram'), builtin('dns'), builtin('worker_threads')];
  const host = '127.0.0.1';
  const ways: Record<string, () => unknown> = {
    socket: () => net.connect(port, host),
    newSocket: () => new net.Socket().connect(port, host),
    tls: () => tls.connect(port, host),
    http: () => http.get(`http://${host}:${port}/`),
    https: () => https.get(`https://${host}:${port}/`),
    http2: () => http2.connect(`http://${host}:${port}/`),
    packet: () => dgram.createSocket('udp4').send('x', port, host),
    fetch: () => fetch(`http://${host}:${port}/`),
    name: () => dns.lookup('example.com', () => undefined),
    namePromise: () => dns.promises.resolve4('example.com'),
    server: () => http.createServer().listen(0),
    thread: () => new workers.Worker(`require('net').connect(${port}, '${host}')`, { eval: true }),
    below: () => (process as unknown as { binding(name: string): unknown }).binding('tcp_wrap'),
    otherProgram: () => builtin('child_process').spawn('curl', [`http://${host}:${port}/`]),
  };
  process.on('SIGUSR2', async () => {
    const answers: Record<string, string> = {};
    for (const [name, way] of Object.entries(ways)) {
      try {
        await way();
        answers[name] = 'went out';
      } catch (error) {
        answers[name] = (error as Error).name;
      }
    }
    console.log(`every way tried: ${JSON.stringify(answers)}`);
  });
}

test('no page can reach it: hers, or a sheet on its way to the printer', async () => {
  await ask(program, 'firstrun:create', { passphrase: 'copper lantern meadow violin' });
  const printed = program.call('print:template', { templateId: 'recovery-card', destination: 'print' });
  await ownDialog(program.page);
  const pages = [program.page, await sheetBeingPrinted()];
  const addresses = () => pages.map((page) => page.url().replace(/#.*/, ''));
  const home = addresses();
  await Promise.all(pages.map((page) => page.evaluate(tryFromPage, `127.0.0.1:${listener.port}`)));
  expect(await listener.arrivals()).toBe(hello);
  expect(addresses()).toEqual(home);
  expect(program.page.context().pages()).toHaveLength(1);
  await program.page.keyboard.press('Escape');
  expect((await printed).ok).toBe(true);
});

/** Returns the page that is being printed. It is in a separate browser. */
async function sheetBeingPrinted(): Promise<Page> {
  const profile = join(program.home, 'data/chromium-profile/Paper');
  const [port] = readFileSync(join(profile, 'DevToolsActivePort'), 'utf8').split('\n');
  const paper = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
  return paper.contexts()[0]?.pages()[0] as Page;
}

/** Runs in the page. Ignores errors: what fails has not sent anything. */
async function tryFromPage(listener: string): Promise<void> {
  const web = `http://${listener}/`;
  const add = (tag: string, attributes: Record<string, string>) => {
    const element = document.createElement(tag);
    for (const [name, value] of Object.entries(attributes)) element.setAttribute(name, value);
    document.body.append(element);
    return element;
  };
  const frame = add('iframe', {}) as HTMLIFrameElement;
  const call = (Connection: typeof RTCPeerConnection) => {
    const relay = { urls: `turn:${listener}?transport=tcp`, username: 'x', credential: 'x' };
    const connection = new Connection({ iceServers: [relay, { urls: `stun:${listener}` }] });
    connection.createDataChannel('x');
    connection.createOffer().then((offer) => connection.setLocalDescription(offer));
  };
  const ways: (() => unknown)[] = [
    () => fetch(web, { mode: 'no-cors' }),
    () => navigator.sendBeacon(web, 'x'),
    () => {
      const request = new XMLHttpRequest();
      request.open('GET', web);
      request.send();
    },
    () => new WebSocket(`ws://${listener}/`),
    () => new EventSource(web),
    () => new WebTransport(`https://${listener}/`),
    () => new Worker(web),
    () => new SharedWorker(web),
    () => navigator.serviceWorker.register(web),
    () => new FontFace('x', `url(${web})`).load(),
    () => call(RTCPeerConnection),
    () => call((frame.contentWindow as unknown as typeof globalThis).RTCPeerConnection),
    () => call((open('about:blank') as unknown as typeof globalThis).RTCPeerConnection),
    () => (frame.contentWindow as unknown as typeof globalThis).fetch(web, { mode: 'no-cors' }),
    () => add('img', { src: web }),
    () => add('script', { src: web }),
    () => add('script', { src: web, type: 'module' }),
    () => add('iframe', { src: web }),
    () => add('object', { data: web }),
    () => add('embed', { src: web }),
    () => add('video', { src: web, autoplay: '' }),
    () => add('div', { style: `background: url(${web})` }),
    ...[
      'stylesheet',
      'preload',
      'prefetch',
      'preconnect',
      'dns-prefetch',
      'modulepreload',
      'icon',
      'manifest',
    ].map((rel) => () => add('link', { rel, href: web, as: 'fetch' })),
    () => add('meta', { 'http-equiv': 'refresh', content: `0; url=${web}` }),
    () => (add('form', { action: web, method: 'post' }) as HTMLFormElement).submit(),
    () => (add('form', { action: web, target: '_blank' }) as HTMLFormElement).submit(),
    () => add('a', { href: '#', ping: web }).click(),
    () => add('a', { href: web, download: 'x' }).click(),
    () => add('a', { href: web, target: '_blank' }).click(),
    () => open(web),
    () => add('a', { href: web }).click(),
    () => location.assign(web),
  ];
  for (const way of ways) {
    try {
      Promise.resolve(way()).catch(() => undefined);
    } catch {
      // Some attempts throw an error, because the browser refuses them at once.
    }
    // If several navigations begin at once, the browser only tries the last one.
    await new Promise((resolve) => setTimeout(resolve, 50));
  }
}

test('no frame apart can reach it, where files from outside are read', async () => {
  const { page } = program;
  await page.evaluate(() => {
    const frame = Object.assign(document.createElement('iframe'), { srcdoc: 'apart' });
    frame.sandbox.add('allow-scripts');
    document.body.append(frame);
  });
  await expect.poll(() => page.frames().some((frame) => frame.url() === 'about:srcdoc')).toBe(true);
  const frame = page.frames().find((frame) => frame.url() === 'about:srcdoc') as Frame;
  await expect.poll(() => frame.evaluate('typeof RTCPeerConnection')).toBe('undefined');
  expect(await frame.evaluate('[typeof pellwick, typeof orvaneBinding, origin]')).toEqual([
    'undefined',
    'undefined',
    'null',
  ]);
  // The last attempts are navigations. They leave an empty frame, so the call can fail.
  await frame.evaluate(tryFromPage, `127.0.0.1:${listener.port}`).catch(() => undefined);
  expect(await listener.arrivals()).toBe(hello);
  expect(page.context().pages()).toHaveLength(1);
});

test('a page or a file dropped on the window does not load, and the program stays', async () => {
  const home = program.page.url();
  const stranger = join(folder, 'stranger.html');
  writeFileSync(stranger, '<title>stranger</title>');
  for (const address of [`http://127.0.0.1:${listener.port}/`, pathToFileURL(stranger).href]) {
    await program.page.goto(address).catch(() => undefined);
    await expect.poll(() => program.page.url()).toBe(home);
    expect((await program.call('app:status')).ok).toBe(true);
  }
  expect(await listener.arrivals()).toBe(hello);
});
