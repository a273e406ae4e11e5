// @vitest-environment happy-dom
import { expect, test } from 'vitest';

test('settings under the former prefix move, unless there is a newer value', async () => {
  const stored = { 'pellwick.theme': 'dark', 'pellwick.viewMode': '1', 'ferlane.viewMode': '2', other: 'x' };
  for (const [key, value] of Object.entries(stored)) localStorage.setItem(key, value);
  await import('./head-storage.ts');
  expect({ ...localStorage }).toEqual({ 'ferlane.theme': 'dark', 'ferlane.viewMode': '2', other: 'x' });
});
