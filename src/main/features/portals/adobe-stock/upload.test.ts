import { basename } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createMemoryDesktop } from '../../../../desktop/memory.fixture.ts';
import { createAdobeUploader } from './upload.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const hosts = { portal: 'contributor.test', domain: 'test', stockDomain: 'test' };

/** Uploads files to a page that refuses the damaged ones; answers the page and what becomes of each file. */
async function upload(names: string[], { hasButton = true, tileAfterMs = 0 } = {}) {
  const { portals, control } = createMemoryDesktop();
  const { uploadAdobeInBrowser } = createAdobeUploader(portals.open('persist:test'), hosts, () => 'en');
  const { signal } = new AbortController();
  const uploads = names.map((filename) =>
    uploadAdobeInBrowser({ filePath: `/photos/${filename}`, filename, mediaKind: 'photo', size: 5, signal }),
  );
  const outcomes = Promise.allSettled(uploads);
  await vi.advanceTimersByTimeAsync(900);
  const [page] = control.portalPages;
  if (!page) throw new Error('No page was made.');

  const tiles: string[] = [];
  let alerts: string[] = [];
  let busyUntil = 0;
  const take = (name: string) => {
    const isDamaged = name === 'damaged.jpg';
    const sendingMs = isDamaged ? 20_000 : 3000;
    busyUntil = Date.now() + sendingMs;
    if (isDamaged) setTimeout(() => alerts.push(`Upload failed: ${name}`), sendingMs);
    else setTimeout(() => tiles.push(name), tileAfterMs);
  };
  const { navigate } = page;
  page.navigate = async (url) => {
    alerts = [];
    await navigate(url);
  };
  page.respond = (asked) => {
    if ('script' in asked) {
      if (asked.script.includes('browse')) return hasButton ? { x: 1, y: 1, isFocused: true } : null;
      return { tiles: tiles.length, placeholders: Date.now() < busyUntil ? ['Uploading…'] : [], alerts: [...alerts] };
    }
    const { method, params } = asked;
    if (params.type === 'keyDown') page.fire('Page.fileChooserOpened', { backendNodeId: 1 });
    if (method === 'DOM.setFileInputFiles') take(basename(String((params.files as string[])[0])));
    return {};
  };
  await vi.advanceTimersByTimeAsync(90_000);
  const texts = (await outcomes).map((one) => (one.status === 'fulfilled' ? 'uploaded' : one.reason.message));
  return { page, texts };
}

test.each([
  ['fails alone, whatever its place in the batch', 0],
  ['is not taken for arrived when the file before it shows late', 15_000],
])('a file that the portal refuses %s', async (_name, tileAfterMs) => {
  const { texts } = await upload(['first.jpg', 'damaged.jpg', 'last.jpg'], { tileAfterMs });
  const refusal = 'Adobe reported an upload problem: Upload failed: damaged.jpg';
  expect(texts).toEqual(['uploaded', refusal, 'uploaded']);
});

test('a window that is shown for the user says why', async () => {
  const { page, texts } = await upload(['first.jpg'], { hasButton: false });
  expect(texts).toEqual(['Could not find Adobe’s visible Browse control.']);
  expect(page.window.isVisible()).toBe(true);
  expect(JSON.parse(page.stripTexts.at(-1) ?? '').text).toBe(texts[0]);
});
