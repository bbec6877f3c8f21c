/*
 * Compares the validators with the channel list and checks that a refusal names its channel.
 */
import { expect, it } from 'vitest';
import { ALL_CHANNELS } from './channels';
import { IpcValidationError, isKnownChannel, VALIDATORS, validateIpc } from './validate';

it('knows what every channel takes, and no other', () => {
  // Both lists are copied before sorting, so the order does not matter and the shared channel list
  // keeps its own.
  expect([...VALIDATORS.keys()].sort()).toEqual([...ALL_CHANNELS].sort());
  expect(['roster:list', 'Roster:List', 'constructor'].map(isKnownChannel)).toEqual([true, false, false]);
});

it('names the channel and the fault, and the name of an object method is no channel', () => {
  expect(() => validateIpc('year:periods', {})).toThrow(
    new IpcValidationError('year:periods', '"yearId" must be a string'),
  );
  expect(() => validateIpc('constructor', {})).toThrow('IPC constructor: unknown channel');
});

it('lets a payload pass without touching it', () => {
  // The key `gridRows` is refused although its value is undefined. The payload is frozen, so a
  // rule that wrote to it would fail with a different error.
  const payload = Object.freeze({ sectionId: 'a', gridRows: undefined });
  expect(() => validateIpc('roster:list', { sectionId: 'a' })).not.toThrow();
  expect(() => validateIpc('roster:list', payload)).toThrow('unexpected field(s): gridRows');
});
