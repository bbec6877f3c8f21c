import { expect, it } from 'vitest';
import { defaultDeps } from './computer';
import { isOnRemovableDisk } from './removable';

const PCI = '/sys/devices/pci0000:00';

it.each([
  ['a stick', { '8:17': `${PCI}/0000:00:14.0/usb1/1-2/host6/block/sdb/sdb1` }, true],
  ['a memory card', { '8:17': `${PCI}/0000:00:1a.0/mmc_host/mmc0/mmc0:0001/block/mmcblk0` }, true],
  [
    'an encrypted stick',
    { '8:17': '/sys/devices/virtual/block/dm-3', '8:17/slaves/sdb1': `${PCI}/0000:00:14.0/usb1/sdb/sdb1` },
    true,
  ],
  ['a second disk in the computer', { '8:17': `${PCI}/0000:00:17.0/ata2/host1/block/sdb/sdb1` }, false],
  ['a network folder', {}, false],
])('%s', (_, devices, removable) => {
  const known = new Map(Object.entries(devices).map(([name, place]) => [`/sys/dev/block/${name}`, place]));
  const deps = {
    ...defaultDeps(),
    platform: 'linux' as const,
    deviceOf: () => 0x811,
    exists: (path: string) =>
      !path.startsWith('/sys') || [...known.keys()].some((each) => each.startsWith(path)),
    realpath: (path: string) => known.get(path) ?? path,
    readDir: () => ['sdb1'],
  };
  expect(isOnRemovableDisk('/media/kim/DISK', deps)).toBe(removable);
});
