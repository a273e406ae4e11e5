/*
 * Feeds readUploadStatuses page text made up row by row, and compares the state of each file, with
 * its detail where there is one.
 */
import { expect, test } from 'vitest';
import { readUploadStatuses } from './read-statuses.ts';

/**
 * The size line holds the word "error" on purpose: it begins with a digit, so it must not be taken
 * for a problem.
 */
const row = (status: string, name: string) => `${status}\nVideo\n${name}\n12 MB error\n×\n`;
const states = (text: string, names: string[], earlier?: string) =>
  readUploadStatuses(text, names, earlier).map(({ state, detail }) => (detail ? `${state}: ${detail}` : state));

test('each file is read from its own row', () => {
  const text = [
    'Your uploads',
    row('UPLOADED', 'done.mp4'),
    row('Uploading 40%', 'busy.mp4'),
    row('You can’t send this again', 'again.mp4'),
    'The name lost.mp4 stands in a sentence',
  ].join('\n');
  // The answers follow the order of the names asked for, not that of the page. A name inside a
  // sentence is no row, as a row needs a line equal to the name.
  expect(states(text, ['again.mp4', 'busy.mp4', 'done.mp4', 'lost.mp4'])).toEqual([
    'failed: You can’t send this again',
    expect.stringContaining('busy: '),
    'uploaded',
    'missing',
  ]);
});

test('two files of one name have the first and the second row', () => {
  const text = row('Uploaded', 'a.mp4') + row('Duplicate of an earlier clip', 'a.mp4');
  expect(states(text, ['a.mp4', 'a.mp4'])).toEqual(['uploaded', 'failed: Duplicate of an earlier clip']);
});

// New rows stand above the old one. With "Waiting" above an old "Uploaded", the old row is taken
// out and the file stays busy.
test.each([
  { before: 'Uploaded', now: [], state: 'missing' },
  { before: 'Uploaded', now: ['Waiting'], state: 'busy' },
  { before: 'Uploaded', now: ['Uploaded'], state: 'uploaded' },
  { before: 'Upload failed', now: ['Uploaded'], state: 'uploaded' },
])('a row that was there before ($before) confirms nothing: with $now it is $state', ({ before, now, state }) => {
  const earlier = row(before, 'a.mp4');
  const later = now.map((status) => row(status, 'a.mp4')).join('');
  expect(readUploadStatuses(later + earlier, ['a.mp4'], earlier)[0]?.state).toBe(state);
});
