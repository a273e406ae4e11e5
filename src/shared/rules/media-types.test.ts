import { expect, test } from 'vitest';
import {
  IMAGE_EXTENSIONS,
  IMAGE_METADATA_EXTENSIONS,
  MEDIA_EXTENSIONS,
  VECTOR_EXTENSIONS,
  VIDEO_EXTENSIONS,
} from './media-types.ts';

test('every kind is media, and vectors differ in what else they are', () => {
  const kindsOf = (extension: string) =>
    [MEDIA_EXTENSIONS, VIDEO_EXTENSIONS, IMAGE_EXTENSIONS, IMAGE_METADATA_EXTENSIONS, VECTOR_EXTENSIONS].map((set) =>
      set.has(extension) ? 'x' : '-',
    );
  expect(MEDIA_EXTENSIONS.size).toBe(21);
  expect(kindsOf('.ai').join('')).toBe('x---x');
  expect(kindsOf('.eps').join('')).toBe('x--xx');
  expect(kindsOf('.svg').join('')).toBe('x-xxx');
  expect(kindsOf('.mov').join('')).toBe('xx---');
});
