// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import { loadMarkup } from '../../../e2e/support/markup.ts';
import type { LoginApi } from '../../shared/bridge/login.ts';
import type { AccountStatus } from '../../shared/records/account.ts';

/**
 * The base that the tests spread and override. It has neither `loading` nor `stage`, so by itself
 * it shows the form.
 */
const signedOut: AccountStatus = {
  authenticated: false,
  account: null,
  message: 'Log in to use Ferlane.',
  busy: false,
  offline: false,
  language: 'en',
};

/**
 * Set when the page subscribes; calling it stands for a status pushed by the main process.
 */
let notify: (status: AccountStatus) => void;
/**
 * Kept apart from the mock's own record, which holds a reference to the credentials object and so
 * shows it after the page has blanked it.
 */
let passwords: string[];
let api: LoginApi;

beforeEach(async () => {
  passwords = [];
  api = {
    status: vi.fn(async () => signedOut),
    // The bridge copies what it is given at once, so the page may blank it.
    login: vi.fn(async ({ password }) => {
      passwords.push(password);
      return { ...signedOut, message: 'Email or password is incorrect.' };
    }),
    website: vi.fn(async () => {}),
    retry: vi.fn(async () => ({ ...signedOut, authenticated: true, message: '' })),
    logout: vi.fn(async () => signedOut),
    retryDictionaries: vi.fn(async () => true as const),
    // Keeps the page's listener for `notify`. The returned function does nothing, as no test
    // depends on unsubscribing.
    onChange: (listener) => {
      notify = listener;
      return () => {};
    },
  };
  loadMarkup('src/renderer/account/index.html');
  window.ferlaneAccount = api;
  // The page module does its work on import. Without the reset, later tests would get the cached
  // module, still bound to the elements of an earlier page.
  vi.resetModules();
  await import('./index.ts');
  // Lets the answer to the page's first status request be drawn now, so it cannot overwrite what a
  // test shows later.
  await settled();
});

/**
 * A timer fires only after the promise callbacks already waiting have run, which is enough for the
 * mocks here.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve));
const text = (selector: string) => document.querySelector(selector)?.textContent;
/**
 * A missing element counts as not shown, just like a hidden one.
 */
const isShown = (id: string) => document.getElementById(id)?.hidden === false;
const field = (id: string) => document.getElementById(id) as HTMLInputElement;
const press = (selector: string) => document.querySelector<HTMLElement>(selector)?.click();

test('A sign-in sends the trimmed address, forgets the password and shows the answer', async () => {
  field('email').value = ' demo@ferlane.example ';
  field('password').value = 'secret';
  press('#log-in');
  // Checked before anything is awaited: the field must be empty as soon as the form is submitted.
  expect(field('password').value).toBe('');
  // The mock was given 'secret', but its record points to the object the page emptied afterwards.
  // The next line proves what was really sent.
  expect(vi.mocked(api.login).mock.calls).toEqual([[{ email: 'demo@ferlane.example', password: '' }]]);
  expect(passwords).toEqual(['secret']);
  await settled();
  expect(text('#message')).toBe('Email or password is incorrect.');
  expect(field('log-in').disabled).toBe(false);
});

// Both fields are empty in the fresh markup, so the page stops at the validity check before it
// calls the bridge.
test('Incomplete fields are not sent', () => {
  press('#log-in');
  expect(api.login).not.toHaveBeenCalled();
});

test('The language follows the main process, for labels, title and messages alike', () => {
  notify({ ...signedOut, loading: false, stage: 'session', language: 'nl' });
  expect([document.title, text('h1[data-label]'), text('#log-in'), text('#message')]).toEqual([
    'Ferlane — Aanmelden',
    'Applicatie laden…',
    'Aanmelden',
    'Meld je aan om Ferlane te gebruiken.',
  ]);
  notify({ ...signedOut, busy: true, language: 'fr' });
  // The label is still the Dutch one although this status names 'fr'; `busy` changes its wording
  // and disables the fields.
  expect(text('#log-in')).toBe('Aanmelden…');
  expect(field('email').disabled).toBe(true);
});

// The third row replaces the general download text by the detail's label and percentage; the last
// has no stage and gets the fallback.
test.each<[Partial<AccountStatus>, string]>([
  [{ stage: 'session' }, 'Checking login session…'],
  [{ stage: 'dictionaries' }, 'Downloading dictionaries…'],
  [{ stage: 'dictionaries', detail: { label: 'Language model', percent: 7 } }, 'Language model · 7%'],
  [{}, 'Loading data…'],
])('While starting, %j shows "%s"', (status, expected) => {
  notify({ ...signedOut, authenticated: true, loading: true, ...status });
  expect(text('#loading-status')).toBe(expected);
  expect([isShown('loading-view'), isShown('login-view'), isShown('try-again')]).toEqual([true, false, false]);
});

test('Missing dictionaries offer a new try, and the way back to another account', async () => {
  // 'odd' is not among the known error codes, so the general sentence must appear.
  notify({ ...signedOut, authenticated: true, loading: true, stage: 'dictionaries-failed', detail: { error: 'odd' } });
  expect(text('#loading-status')).toBe('The dictionaries could not be installed. Please try again.');
  expect(isShown('spinner')).toBe(false);
  press('#try-again');
  // The button can still be pressed after the new try, because neither request draws its answer.
  press('#sign-out');
  expect(api.retryDictionaries).toHaveBeenCalledOnce();
  expect(api.logout).toHaveBeenCalledOnce();
});

test('A request that fails outright says so and frees the form', async () => {
  vi.mocked(api.retry).mockRejectedValue(new Error());
  press('#retry');
  // No status has arrived yet: the page itself blocks the form while the request runs.
  expect(field('log-in').disabled).toBe(true);
  await settled();
  expect(text('#message')).toBe('Unable to complete login. Please retry.');
  expect(field('log-in').disabled).toBe(false);
  // A failing link reports through the same message line, replacing the login error from before.
  vi.mocked(api.website).mockRejectedValue(new Error());
  press('[data-website="forgot"]');
  await settled();
  expect(text('#message')).toBe('Unable to open the website. Please try again.');
});
