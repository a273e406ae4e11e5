// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import type { WorkspaceApi } from '../../../shared/bridge/workspace.ts';
import { createRendererContext } from '../../runtime/create-context.ts';
import { element } from '../../runtime/elements.ts';
import { createShortcuts } from '../../shell/key-shortcuts.ts';
import { initialize } from './settings-tabs.ts';

const byId = <E extends HTMLElement = HTMLElement>(id: string) => document.getElementById(id) as E;
const settle = () => new Promise((resolve) => setTimeout(resolve));

beforeEach(() => localStorage.clear());

async function open(answers: Partial<Record<keyof WorkspaceApi, unknown>> = {}) {
  document.body.replaceChildren(
    element(
      'section',
      { id: 'settings-page' },
      element('header', { className: 'page-head' }),
      element('section', { id: 'language-card' }),
    ),
  );
  const context = createRendererContext({
    getAppPreference: async () => null,
    saveAppPreference: async () => true,
    getAppVersion: async () => '1.2.3-beta',
    getRecentFailedUploadDiagnostics: async () => [],
    onUploadsUpdated: () => () => {},
    ...answers,
  } as unknown as WorkspaceApi);
  context.extensions.ferlaneShortcuts = createShortcuts(false);
  context.actions.define('renderAgencies', () => {});
  initialize(context);
  await settle();
  return context;
}

test('cards that stood elsewhere are in their tabs, which the keyboard walks through', async () => {
  await open();
  expect(byId('language-card').closest('section[role]')?.id).toBe('settings-panel-preferences');
  expect(byId('app-version').textContent).toBe('v1.2.3-beta');

  const press = (key: string) =>
    document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
  byId('settings-tab-preferences').focus();
  const visited = ['ArrowRight', 'ArrowDown', 'ArrowLeft', 'Home', 'End'].map((key) => {
    press(key);
    return [document.activeElement?.id, document.querySelectorAll('section[role]:not([hidden])').length];
  });
  expect(visited).toEqual(
    ['keywords', 'ai', 'keywords', 'account', 'credits'].map((name) => [`settings-tab-${name}`, 1]),
  );
});

test('a shortcut takes the next key press that can be one', async () => {
  const { extensions } = await open();
  const [button, other] = document.querySelectorAll<HTMLElement>('.key');
  const status = () => document.querySelector('#settings-panel-shortcuts [role="status"]')?.textContent;
  const press = (init: KeyboardEventInit) => {
    const event = new KeyboardEvent('keydown', { bubbles: true, cancelable: true, ...init });
    button?.dispatchEvent(event);
    return [event.defaultPrevented, status()];
  };
  button?.click();
  expect(button?.textContent).toBe('Press keys…');
  expect(press({ key: 'Shift', shiftKey: true })[0]).toBe(true);
  expect(press({ key: 'a' })[1]).toBe('Use a modifier such as Command or Control for letter keys.');
  expect(press({ key: 'w', ctrlKey: true })[1]).toBe('This combination is reserved by the system. Choose another.');
  expect(press({ key: 'ArrowLeft', shiftKey: true })[1]).toBe('Already used by “Extend or toggle selection left”.');
  expect(press({ key: 'a', shiftKey: true })[1]).toBe('Shortcut saved.');
  expect([button?.textContent, extensions.ferlaneShortcuts?.bindings.selectAll]).toEqual(['⇧ + A', 'Shift+A']);

  button?.click();
  other?.click();
  expect([button, other].map((key) => key?.getAttribute('aria-pressed'))).toEqual(['false', 'true']);
  expect(press({ key: 'Escape' })[1]).toBe('Shortcut change canceled.');
  expect(press({ key: 'Escape' })[0]).toBe(false);
});

test('a choice made while the stored one is being read stands, and returns when it cannot be saved', async () => {
  let answer = (_value: unknown) => {};
  const saveAppPreference = vi.fn(async () => false);
  await open({ getAppPreference: () => new Promise((resolve) => (answer = resolve)), saveAppPreference });
  const choice = byId<HTMLInputElement>('remove-video-audio-before-upload');
  choice.click();
  answer(false);
  await settle();
  expect(saveAppPreference).toHaveBeenCalledWith('metadata.removeVideoAudioBeforeUpload', true);
  expect([choice.checked, choice.disabled]).toEqual([false, false]);
  expect(choice.previousElementSibling?.textContent).toBe('Could not save the setting.');
});

test('the Dreamstime options are saved with their price, or with none', async () => {
  const saveAppPreference = vi.fn(async () => true);
  await open({ getAppPreference: async () => ({ sellRights: true, srPrice: 12.5 }), saveAppPreference });
  const form = document.querySelector<HTMLFormElement>('.dreamstime-options');
  const price = form?.elements.namedItem('srPrice') as HTMLInputElement;
  expect(price.value).toBe('12.5');
  price.value = '';
  form?.dispatchEvent(new Event('submit', { cancelable: true }));
  await settle();
  expect(saveAppPreference).toHaveBeenCalledWith('dreamstime.options', {
    addToFreeIfNotQualified: false,
    webUsageLicense: false,
    printUsageLicense: false,
    sellRights: true,
    srPrice: null,
  });
});

test('a bug report sent again keeps its number, the next one has its own', async () => {
  const sendBugReport = vi.fn().mockRejectedValueOnce(new Error('No connection.')).mockResolvedValue({ ok: true });
  await open({ sendBugReport });
  const message = byId<HTMLTextAreaElement>('bug-report-message');
  const send = byId<HTMLButtonElement>('bug-report-send');
  const write = async (text: string) => {
    message.value = text;
    message.dispatchEvent(new Event('input'));
    send.click();
    await settle();
  };
  await write(' ');
  expect(sendBugReport).not.toHaveBeenCalled();
  await write('It stopped.');
  expect([message.value, send.nextElementSibling?.textContent]).toEqual(['It stopped.', 'No connection.']);
  send.click();
  await settle();
  expect([message.value, send.disabled]).toEqual(['', true]);
  await write('It stopped again.');
  const [first, second, third] = sendBugReport.mock.calls.map(([report]) => report);
  expect(first).toEqual({
    reportId: expect.stringMatching(/^[\da-f]{32}$/),
    message: 'It stopped.',
    includeLogs: false,
  });
  expect(second).toEqual(first);
  expect(third.reportId).not.toBe(first.reportId);
});
