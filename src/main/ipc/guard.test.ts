/*
 * Sends requests and notices through a desktop in memory to see which ones `serveWorkspace` lets
 * reach a handler, and what becomes of their errors. `serve` registers mocked handlers and returns
 * them with the means to play a caller, so that a test chooses the address, the frame and the
 * session.
 */
import { expect, test, vi } from 'vitest';
import { createMemoryDesktop } from '../../desktop/memory.fixture.ts';
import { type GuardedHandlers, serveWorkspace } from './guard.ts';

function serve(signedIn: { value: boolean }) {
  const desktop = createMemoryDesktop();
  const [quitApp, markInspectorReady, onHandlerError] = [vi.fn(() => true), vi.fn(), vi.fn()];
  const handlers = {
    application: { quitApp },
    windows: { markInspectorReady },
  } as unknown as GuardedHandlers;
  // The guard looks up the groups of the whole bridge. An empty object for those not mocked here
  // makes it skip their methods instead of failing on `undefined`.
  const groups = new Proxy(handlers, { get: (target, name) => Reflect.get(target, name) ?? {} });
  serveWorkspace(
    {
      messages: desktop.messages,
      workspacePage: '/app/src/renderer/index.html',
      account: { isAuthenticated: () => signedIn.value, confirmSession: async () => signedIn.value },
      onHandlerError,
    },
    groups,
  );
  const window = desktop.windows.create({ width: 1, height: 1, title: '' });
  const from = (url: string, isMainFrame = true) => ({ window, url, isMainFrame }) as never;
  return { control: desktop.control, from, quitApp, markInspectorReady, onHandlerError };
}

const page = 'file:///app/src/renderer/index.html';

test('only the main frame of the workspace page is answered, and only signed in', async () => {
  // Both account functions read this object when they are called, so changing `value` later signs
  // the user out without serving anew.
  const signedIn = { value: true };
  const { control, from, quitApp, markInspectorReady } = serve(signedIn);
  // The query is cut off before the addresses are compared, so the inspector counts as the same
  // page.
  await expect(control.request(from(`${page}?inspector=1`), 'quitApp')).resolves.toBe(true);
  const refused = 'Log in to use Ferlane.';
  await expect(control.request(from('file:///app/src/renderer/account/index.html'), 'quitApp')).rejects.toThrow(
    refused,
  );
  await expect(control.request(from(page, false), 'quitApp')).rejects.toThrow(refused);
  signedIn.value = false;
  await expect(control.request(from(page), 'quitApp')).rejects.toThrow(refused);
  control.notify(from(page), 'markInspectorReady');
  await Promise.resolve();
  expect(markInspectorReady).not.toHaveBeenCalled();
  expect(quitApp).toHaveBeenCalledTimes(1);
});

test('a notice that fails is a warning', async () => {
  const { control, from, markInspectorReady } = serve({ value: true });
  const warn = vi.spyOn(console, 'warn').mockImplementationOnce(() => {});
  markInspectorReady.mockRejectedValue(new Error('The window has gone.'));
  control.notify(from(page), 'markInspectorReady');
  // A notice gives nothing back to wait for, so the warning is polled; its second argument is the
  // error's text.
  await vi.waitFor(() => expect(warn.mock.calls[0]?.[1]).toBe('The window has gone.'));
});

test("a handler's error is observed and reaches the page with its own message", async () => {
  const { control, from, quitApp, onHandlerError } = serve({ value: true });
  quitApp.mockImplementation(() => {
    throw Object.assign(new Error('The disk is full'), { code: 'ENOSPC' });
  });
  // An observer that throws as well must not replace the error that the page receives.
  onHandlerError.mockImplementation(() => {
    throw new Error('observer');
  });
  await expect(control.request(from(page), 'quitApp')).rejects.toMatchObject({
    message: 'The disk is full',
    code: 'ENOSPC',
  });
  expect(onHandlerError).toHaveBeenCalledTimes(1);
});
