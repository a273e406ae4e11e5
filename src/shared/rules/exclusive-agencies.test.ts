import { expect, test } from 'vitest';
import {
  blockerMessage,
  deliveredStatuses,
  exclusiveBlocker,
  isExclusive,
  selectionConflict,
  selectionMessage,
} from './exclusive-agencies.ts';

test.each([
  ['Pond5', false, false],
  ['Pond5', true, true],
  ['AmazingAerials', false, true],
  ['Shutterstock', true, false],
])('%s with its flag %s', (agency, flag, exclusive) => {
  expect(isExclusive(agency, flag)).toBe(exclusive);
});

test.each([
  ['an exclusive agency holds it', 'Shutterstock', { Pond5: 'Uploaded', Shutterstock: 'To upload' }, 'Pond5'],
  ['an exclusive agency comes too late', 'Pond5', { Shutterstock: 'Online' }, 'Shutterstock'],
  ['it waits under the former name of the queue', 'Shutterstock', { Pond5: 'Queued' }, 'Pond5'],
  ['a rejection released it', 'Shutterstock', { Pond5: 'Rejected' }, null],
  ['neither agency is exclusive', 'Shutterstock', { Dreamstime: 'Online' }, null],
  [
    'several agencies hold it',
    'Pond5',
    { VideoHive: 'Metadata', Dreamstime: 'Online', '123RF': 'Online' },
    'Dreamstime',
  ],
  ['nothing is stored', 'Pond5', undefined, null],
])('the agency that bars another one when %s', (_case, agency, statuses, blocker) => {
  expect(exclusiveBlocker(agency, statuses, ['Pond5'])).toBe(blocker);
});

test('only delivered assets count when the caller says so', () => {
  const blocker = (status: string) => exclusiveBlocker('Shutterstock', { Pond5: status }, ['Pond5'], deliveredStatuses);
  expect(['In queue', 'Uploading', 'Uploaded'].map(blocker)).toEqual([null, null, 'Pond5']);
});

test('the reason names the exclusive agency first', () => {
  expect(blockerMessage('Shutterstock', 'Pond5', ['Pond5'])).toBe(
    'Pond5 is exclusive, and this asset is on it, so it cannot go to Shutterstock.',
  );
  expect(blockerMessage('Pond5', 'Shutterstock', ['Pond5'])).toBe(
    'Pond5 is exclusive, and this asset is already on Shutterstock.',
  );
  expect(selectionMessage(['Pond5', 'Shutterstock'])).toBe(
    'Pond5 is exclusive and cannot be combined with Shutterstock for the same asset.',
  );
});

test.each([
  [
    ['Shutterstock', 'Pond5', 'Adobe Stock'],
    ['Pond5', 'Shutterstock'],
  ],
  [
    ['Pond5', 'Dreamstime'],
    ['Pond5', 'Dreamstime'],
  ],
  [['Pond5', 'Pond5'], null],
  [['Shutterstock', 'Adobe Stock'], null],
])('one request for %j', (agencies, conflict) => {
  expect(selectionConflict(agencies, ['Pond5', 'Dreamstime'])).toEqual(conflict);
});
