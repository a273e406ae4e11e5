/*
 * Checks receivedNames on three cards: the longer name wins on the first, and the second adds
 * nothing while still loading.
 */
import { expect, test } from 'vitest';
import { receivedNames } from './cards.ts';

test('a card confirms the file that it is of, and no other whose name it happens to hold', () => {
  const names = ['sunset.jpg', 'beach-sunset.jpg', 'dawn.jpg'];
  const cards = [
    { text: 'Draft beach-sunset.jpg 12 MB', isLoading: false },
    { text: 'sunset.jpg', isLoading: true },
    { text: 'Draft dawn.jpg', isLoading: false },
  ];
  expect([...receivedNames(cards, names)]).toEqual(['beach-sunset.jpg', 'dawn.jpg']);
});
