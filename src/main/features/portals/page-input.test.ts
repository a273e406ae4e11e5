/*
 * Runs `chooseFiles` on an in-memory page under fake timers, once for a page that reacts to the
 * Enter key and once for one that reacts to the mouse button.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createMemoryDesktop } from '../../../desktop/memory.fixture.ts';
import { createEnding } from './ending.ts';
import { chooseFiles } from './page-input.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const isMouse = ({ method }: { method: string }) => method === 'Input.dispatchMouseEvent';

test.each([
  ['the key', 'keyDown', false],
  ['the mouse alone', 'mousePressed', true],
])('a page that hears %s gets its files once', async (_what, heard, needsMouse) => {
  const { portals, control } = createMemoryDesktop();
  await portals.open('persist:test').createPage({ width: 900, height: 700 });
  const [page] = control.portalPages;
  if (!page) throw new Error('No page was made.');
  // Two choosers open per press heard: the first, 7, gets the files, and 8 must be ignored.
  page.respond = (asked) => {
    // A slow page opens its chooser for each press that it has heard.
    if ('params' in asked && asked.params.type === heard)
      for (const backendNodeId of [7, 8]) page.fire('Page.fileChooserOpened', { backendNodeId });
  };
  const chosen = chooseFiles(page, createEnding(), {
    files: ['/photos/lake.jpg'],
    // Being focused makes both cases start with Enter; otherwise the mouse would be pressed at
    // once and the fallback not run.
    find: async () => ({ x: 1, y: 2, isFocused: true }),
    limitMs: 15_000,
    texts: { notOpened: '', noInput: '' },
  });
  // Passes the 4000 ms after which the mouse is tried, but not the 15,000 ms limit.
  await vi.advanceTimersByTimeAsync(5000);
  await chosen;
  const given = page.commands.filter(({ method }) => method === 'DOM.setFileInputFiles');
  expect(given.map(({ params }) => params)).toEqual([{ files: ['/photos/lake.jpg'], backendNodeId: 7 }]);
  expect([page.commands.some(isMouse), page.window.isVisible()]).toEqual([needsMouse, false]);
});
