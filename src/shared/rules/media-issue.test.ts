import { expect, test } from 'vitest';
import { vectorsTakenBy } from './media-issue.ts';

test.each([
  ['Shutterstock', 'EPS'],
  ['Depositphotos', 'AI EPS'],
  ['Dreamstime', 'AI EPS SVG'],
  ['AmazingAerials', ''],
  ['A server of one’s own', 'AI EPS SVG'],
])('%s takes the vectors %s', (agency, types) => {
  expect(vectorsTakenBy(agency).join(' ')).toBe(types);
});
