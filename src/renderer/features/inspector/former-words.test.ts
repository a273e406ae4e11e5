// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { openEditor, photo } from '../metadata/editor.fixture.ts';
import { initialize } from './former-words.ts';

test('a photo that has taken the name of another one gets its words with one click, which can be undone', async () => {
  const former = { title: 'Beach', keywords: ['sea'] };
  const page = openEditor([photo('a.jpg', { title: 'Wedding' }, { former }), photo('b.jpg')]);
  const showUndoToast = vi.fn<(message: string, undo: () => Promise<unknown>) => void>();
  Object.assign(page.context.bindings, { showUndoToast });
  initialize(page.context);
  const button = document.querySelector<HTMLButtonElement>('.former-words');
  page.select(1);
  expect(button?.hidden).toBe(true);
  page.select(0);
  expect(button?.hidden).toBe(false);
  button?.click();
  const [asset] = page.context.state.assets.items;
  expect([asset?.metadata, button?.hidden]).toMatchObject([former, true]);
  await expect.poll(() => showUndoToast.mock.lastCall).toBeDefined();
  await showUndoToast.mock.lastCall?.[1]();
  expect(asset?.metadata).toMatchObject({ title: 'Wedding' });
  expect(button?.hidden).toBe(false);
});
