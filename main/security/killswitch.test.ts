import dns, { lookup } from 'node:dns';
import { lookup as lookupPromise } from 'node:dns/promises';
import http from 'node:http';
import net, { connect } from 'node:net';
import { afterEach, describe, expect, it, vi } from 'vitest';
import { installNetworkKillSwitch, installPlatformKillSwitch, isKillSwitchInstalled } from './killswitch';

describe('a kill switch that cannot close everything', () => {
  afterEach(() => {
    vi.doUnmock('node:tls');
    vi.resetModules();
  });

  it('refuses to install and names what stayed open', async () => {
    vi.resetModules();
    vi.doMock('node:tls', () => ({ default: Object.freeze({ connect: () => 'open' }) }));
    const broken = await import('./killswitch');
    expect(() => broken.installNetworkKillSwitch()).toThrow(
      'failed to install 1 override(s): tls.connect. Refusing',
    );
    expect(broken.isKillSwitchInstalled()).toBe(false);
  });
});

describe('the network kill switch', () => {
  it('closes every entry point, in every spelling that code reaches it by', () => {
    const names = installNetworkKillSwitch();
    expect(names).toHaveLength(43);
    expect(installNetworkKillSwitch()).toBe(names);
    expect(isKillSwitchInstalled()).toBe(true);

    for (const name of names) {
      const entry = lookUp(name);
      const attempt = () =>
        /Socket$|Resolver$|Request$/.test(name) ? Reflect.construct(entry, []) : entry();
      expect(attempt, name).toThrow(
        expect.objectContaining({ name: 'NetworkBlockedError', attempted: name }),
      );
    }
    const attempts = [
      () => connect(80, '127.0.0.1'),
      () => new net.Socket().connect(80, '127.0.0.1'),
      () => lookup('localhost', () => {}),
      () => lookupPromise('localhost'),
      () => http.get('http://127.0.0.1/'),
    ];
    expect(Reflect.defineProperty(dns, 'promises', { value: {} })).toBe(false);
    for (const attempt of attempts) expect(attempt).toThrow('Orvane blocked a network call: ');
  });
});

describe('the platform half', () => {
  const open = () => 'open';
  const platform = () => ({
    network: { request: open, fetch: open, resolveHost: open, WebSocket: class {}, isOnline: open },
    viewer: { openPath: async () => '', openAddress: open },
  });

  it('closes the request facility and the handing over of addresses, and leaves files alone', async () => {
    const { network, viewer } = platform();
    expect(installPlatformKillSwitch({ network, viewer })).toHaveLength(6);
    expect(() => network.isOnline()).toThrow('platform.network.isOnline');
    expect(() => new network.WebSocket()).toThrow('platform.network.WebSocket');
    expect(() => viewer.openAddress()).toThrow('platform.viewer.openAddress');
    expect(await viewer.openPath()).toBe('');
  });

  it('refuses a platform that keeps its own', () => {
    const stubborn = { ...platform(), viewer: Object.freeze(platform().viewer) };
    expect(() => installPlatformKillSwitch(stubborn)).toThrow(
      'platform kill-switch failed to install 1 override(s): platform.viewer.openAddress.',
    );
  });
});

function lookUp(name: string) {
  const [root = '', ...path] = name.replace('net.Socket.', 'net.Socket.prototype.').split('.');
  const facility = root === 'globalThis' ? globalThis : process.getBuiltinModule(`node:${root}`);
  return path.reduce<unknown>((value, key) => Reflect.get(value as object, key), facility) as () => unknown;
}
