import { basename } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createMemoryDesktop } from '../../../../desktop/memory.ts';
import { createAdobeUploader } from './upload.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const hosts = { portal: 'contributor.test', domain: 'test', stockDomain: 'test' };

test('a file that the portal refuses fails alone, whichever its place in the batch', async () => {
  const { portals, control } = createMemoryDesktop();
  const profile = portals.open('persist:test');
  const { uploadAdobeInBrowser } = createAdobeUploader(profile, hosts, () => 'en');
  const tiles: string[] = [];
  let alerts: string[] = [];
  const take = (name: string) => (name === 'damaged.jpg' ? alerts.push(`Upload failed: ${name}`) : tiles.push(name));

  const names = ['first.jpg', 'damaged.jpg', 'last.jpg'];
  const { signal } = new AbortController();
  const uploads = names.map((filename) =>
    uploadAdobeInBrowser({ filePath: `/photos/${filename}`, filename, mediaKind: 'photo', size: 5, signal }),
  );
  const outcomes = Promise.allSettled(uploads);
  await vi.advanceTimersByTimeAsync(900);
  const [page] = control.portalPages;
  if (!page) throw new Error('No page was made.');
  const { navigate } = page;
  page.navigate = async (url) => {
    alerts = [];
    await navigate(url);
  };
  page.respond = (asked) => {
    if ('script' in asked) return asked.script.includes('browse') ? { x: 1, y: 1, isFocused: true } : reading();
    const { method, params } = asked;
    if (params.type === 'keyDown') page.fire('Page.fileChooserOpened', { backendNodeId: 1 });
    if (method === 'DOM.setFileInputFiles') take(basename(String((params.files as string[])[0])));
    return {};
  };
  const reading = () => ({ tiles: [...tiles], placeholders: [], alerts: [...alerts] });
  await vi.advanceTimersByTimeAsync(60_000);
  expect((await outcomes).map((one) => (one.status === 'fulfilled' ? 'uploaded' : one.reason.message))).toEqual([
    'uploaded',
    'Adobe reported an upload problem: Upload failed: damaged.jpg',
    'uploaded',
  ]);
});
