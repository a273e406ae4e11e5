import { expect, test } from 'vitest';
import { issue } from './filename-rules.ts';

const NO_SIMPLE_NAME = 'Filename must have a name and a simple alphanumeric extension.';
const CHARACTERS =
  'Use only ASCII letters, numbers, and underscores; remove accents, spaces, dashes, and special characters.';
const TOO_LONG = 'Filename must be 30 characters or fewer, including the extension.';

test.each([
  ['photo_001.jpg', ''],
  ['PHOTO_001.JPG', ''],
  [`${'a'.repeat(26)}.jpg`, ''],
  [`${'a'.repeat(27)}.jpg`, TOO_LONG],
  ['photo-001.jpg', CHARACTERS],
  ['photo 001.jpg', CHARACTERS],
  ['café.jpg', CHARACTERS],
  ['a.b.jpg', CHARACTERS],
  ['.jpg', NO_SIMPLE_NAME],
  ['photo', NO_SIMPLE_NAME],
  ['photo.', NO_SIMPLE_NAME],
  ['photo.jp-g', NO_SIMPLE_NAME],
  ['', NO_SIMPLE_NAME],
])('%s: %s', (filename, message) => {
  expect(issue(filename)).toBe(message);
});
