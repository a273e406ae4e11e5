/*
 * Checks that the pretended desktop passes requests, answers and errors between page and handlers
 * in the form a real bridge gives them.
 */
import { expect, test } from 'vitest';
import { createMemoryDesktop } from './memory.fixture.ts';

test('a pretended page gets answers and errors as over the real bridge', async () => {
  const desktop = createMemoryDesktop();
  const window = desktop.windows.create({ width: 800, height: 600, title: 'Ferlane' });
  await window.loadPage('/program/index.html', { inspector: '1' });
  desktop.messages.handle('read', (sender, path, mode = 'fast') => ({ url: sender.url, path, mode, gone: undefined }));
  desktop.messages.handle('fail', () => {
    throw Object.assign(new Error('Disk full'), { code: 'ENOSPC' });
  });

  const [page] = desktop.control.windows;
  if (!page) throw new Error('no window');
  // An `undefined` argument must arrive as undefined, not null, or the default `fast` would not
  // apply. Strict equality also demands that `gone` is missing from the answer altogether.
  expect(await desktop.control.request(page, 'read', 'a.jpg', undefined)).toStrictEqual({
    url: 'file:///program/index.html?inspector=1',
    path: 'a.jpg',
    mode: 'fast',
  });
  await expect(desktop.control.request(page, 'fail')).rejects.toMatchObject({ message: 'Disk full', code: 'ENOSPC' });
  const names = Array.from({ length: 1000 }, (_, n) => `${n}.jpg`);
  desktop.messages.handle('list', () => ({ names, count: 1000 }));
  // JSON cannot hold a BigInt. It stands behind 1,000 good names, so the request must still fail
  // when the fault comes at the end of a long list.
  desktop.messages.handle('list with a fault', () => [...names, 1n]);
  expect(await desktop.control.request(page, 'list')).toStrictEqual({ names, count: 1000 });
  await expect(desktop.control.request(page, 'list with a fault')).rejects.toThrow('BigInt');
  // A second handler is refused at once, so no request is needed to notice it.
  expect(() => desktop.messages.handle('read', () => null)).toThrow('"read" already has a handler.');
});
