// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { loadMarkup } from '../../../e2e/support/markup.ts';
import type { UpdateStatus } from '../../shared/records/update.ts';

/**
 * The base state that each test overrides in part. The total of 200 makes an odd received count
 * end in half a percent, which exercises the rounding.
 */
const available: UpdateStatus = {
  phase: 'available',
  required: false,
  current: '1.0.0',
  latest: '2.0.0',
  notes: '',
  received: 0,
  total: 200,
  error: '',
  installMessage: '',
  platformKey: 'linux-x64',
  language: 'en',
};

/** Opens the page with a state, and gives what the user sees: the visible buttons and the message. */
async function open(status: Partial<UpdateStatus>) {
  loadMarkup('src/renderer/updates/index.html');
  const state = async () => ({ ...available, ...status });
  // Rejects on purpose, so a click takes the failure path of `run`, after which the page asks for
  // `state` again.
  const download = vi.fn(async (): Promise<UpdateStatus> => {
    throw new Error();
  });
  window.ferlaneUpdate = {
    state,
    download,
    install: state,
    later: async () => true,
    quit: async () => {},
    // Never pushes a state, so what the tests see comes from `state`. It still returns a function,
    // because the page registers the result as its pagehide listener.
    onChange: () => () => {},
  };
  // The page does its setup while being imported. A cached module would not run again for the next
  // case, so the cache is cleared once the markup and the bridge are in place.
  vi.resetModules();
  await import('./index.ts');
  await settled();
  return download;
}

/**
 * A timer fires after the pending promise callbacks, so the page's unawaited `refresh` has drawn
 * its state by then.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve));
const buttons = () =>
  [...document.querySelectorAll('button')].filter(({ hidden }) => !hidden).map(({ textContent }) => textContent);
const message = () => document.getElementById('message')?.textContent;

test.each<[Partial<UpdateStatus>, string[], string]>([
  [{}, ['Download update', 'Later', 'Quit Ferlane'], ''],
  [{ required: true }, ['Download update', 'Quit Ferlane'], ''],
  [{ phase: 'downloading' }, ['Quit Ferlane'], 'Downloading…'],
  [{ phase: 'ready' }, ['Install update', 'Later', 'Quit Ferlane'], 'The update was downloaded and verified.'],
  [
    { phase: 'installed', installMessage: 'update-show-file' },
    ['Quit Ferlane'],
    'The update has been downloaded. Open it from the folder that was shown.',
  ],
  [
    { phase: 'error', error: 'ENOSPC' },
    ['Try again', 'Later', 'Quit Ferlane'],
    'The download failed. Check your internet connection and try again.',
  ],
  [
    { phase: 'error', error: 'install-failed', required: true },
    ['Install update', 'Quit Ferlane'],
    'The update could not be started. Try again or quit and install it manually.',
  ],
  [
    { phase: 'ready', language: 'de' },
    ['Update installieren', 'Später', 'Ferlane beenden'],
    'Das Update wurde heruntergeladen und überprüft.',
  ],
])('With %j the user sees %j and "%s"', async (status, expectedButtons, expectedMessage) => {
  await open(status);
  expect(buttons()).toEqual(expectedButtons);
  expect(message()).toBe(expectedMessage);
});

test('Notes are shown as plain text, progress in whole percent', async () => {
  // 67 of 200 is 33.5 percent, which the page rounds up to 34.
  await open({ phase: 'downloading', notes: '<b>Faster</b>', received: 67 });
  expect(document.getElementById('notes')?.textContent).toBe('<b>Faster</b>');
  expect(document.querySelector('progress')?.getAttribute('value') ?? document.querySelector('progress')?.value).toBe(
    '34',
  );
});

test('A download that fails outright frees the button again', async () => {
  const download = await open({});
  const button = document.getElementById('download') as HTMLButtonElement;
  button.click();
  // Checked without waiting: `run` disables the button synchronously, before its first await.
  expect(button.disabled).toBe(true);
  await settled();
  expect(download).toHaveBeenCalledOnce();
  expect(button.disabled).toBe(false);
});
