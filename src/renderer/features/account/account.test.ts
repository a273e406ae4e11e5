// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import type { WorkspaceApi } from '../../../shared/bridge/workspace.ts';
import type { AccountStatus } from '../../../shared/records/account.ts';
import { createRendererContext } from '../../runtime/create-context.ts';
import { element } from '../../runtime/elements.ts';
import { initialize as startPanel } from './account-panel.ts';
import { initialize as startBanner } from './offline-banner.ts';
import { utcDay } from './pool-expiry.ts';

const settle = () => new Promise((resolve) => setTimeout(resolve));
const panel = () => document.getElementById('settings-panel-account') as HTMLElement;
const textOf = (selector: string) => document.querySelector(selector)?.textContent;

const signedIn = (change: Partial<AccountStatus> = {}): AccountStatus => ({
  authenticated: true,
  message: '',
  busy: false,
  offline: false,
  language: 'en',
  account: {
    account_id: 7,
    email: 'ann@example.test',
    expires_at: 0,
    credits: {
      account_id: 7,
      units_per_credit: 1000,
      wallet: { available_units: 1_000_000_001 },
      monthly: { available_units: 0, used_units: 2500, total_units: 5000, expires_at: '2025-03-05 23:30:00' },
      package: { available_units: 1, expires_at: 'soon' },
    },
  },
  ...change,
});

function open(api: Partial<WorkspaceApi>) {
  document.documentElement.lang = 'en';
  document.body.replaceChildren(
    element('section', { id: 'settings-panel-account' }),
    element('button', { className: 'generate-metadata-button' }, element('span', { id: 'inside' })),
  );
  const listeners = new Set<(status: AccountStatus) => void>();
  const context = createRendererContext({
    getAccountStatus: async () => signedIn(),
    onAccountChanged: (listener: (status: AccountStatus) => void) => {
      listeners.add(listener);
      return () => {};
    },
    ...api,
  } as WorkspaceApi);
  startPanel(context);
  startBanner(context);
  return (status: AccountStatus) => {
    for (const listener of listeners) listener(status);
  };
}

test.each([
  ['2025-03-05 10:00:00', 'Mar 5, 2025'],
  ['2025-03-05T23:30:00-05:00', 'Mar 6, 2025'],
  ['2025-03-05T23:30:00Z', 'Mar 5, 2025'],
  ['soon', ''],
])('credits that expire at "%s" do so on "%s"', (moment, day) => expect(utcDay(moment, 'en')).toBe(day));

test('the account is shown in the page’s language; a failed request leaves it as it is', async () => {
  const refreshAccount = vi.fn(async () => signedIn());
  const tell = open({ refreshAccount, logoutAccount: async () => Promise.reject(new Error('No network.')) });
  await settle();
  expect(textOf('.account-balance')).toBe('1,000,000.001 credits available');
  expect([...document.querySelectorAll('.account-pools .caption')].map((line) => line.textContent)).toEqual([
    'Expires Mar 5, 2025',
    'Expires date unavailable',
  ]);
  expect(textOf('.account-pools strong')).toBe('2.5 / 5');

  document.documentElement.lang = 'de';
  await settle();
  expect(textOf('.account-pools strong')).toBe('2,5 / 5');
  const [, refresh, signOut] = panel().querySelectorAll('button');
  refresh?.click();
  await settle();
  expect(textOf('.account-actions + [role="status"]')).toBe('Dein Konto ist aktuell.');
  signOut?.click();
  await settle();
  expect(textOf('.account-actions + [role="status"]')).toMatch(/^Dein Konto konnte nicht/);

  tell(signedIn({ authenticated: false, account: null }));
  expect(textOf('.account-actions + [role="status"]')).toBe('Melde dich an, um dein Konto anzuzeigen.');
  expect(textOf('.account-email')).toBe('ann@example.test');
});

test('an account that the server could not be asked for is not called up to date', async () => {
  const message = 'You are offline. Generating metadata is paused.';
  const tell = open({ refreshAccount: async () => signedIn({ offline: true, message }) });
  await settle();
  const connection = document.querySelector<HTMLElement>('.account-connection');
  expect(connection?.hidden).toBe(false);
  panel().querySelectorAll('button')[1]?.click();
  await settle();
  expect([textOf('.account-actions + [role="status"]'), connection?.hidden]).toEqual([message, true]);
  tell(signedIn());
  expect(connection?.hidden).toBe(false);
});

test('without the server nothing can be generated, and the page says so', async () => {
  const tell = open({});
  await settle();
  const pressed = vi.fn();
  document.querySelector('.generate-metadata-button')?.addEventListener('click', pressed);
  const press = () => document.getElementById('inside')?.click();
  press();
  tell(signedIn({ offline: true }));
  press();
  expect(pressed).toHaveBeenCalledOnce();
  expect(textOf('#offline-banner')).toMatch(/^You are offline\. You can still edit/);
  expect(document.getElementById('offline-banner')?.hidden).toBe(false);
  tell(signedIn({ offline: true, authenticated: false }));
  press();
  expect(pressed).toHaveBeenCalledTimes(2);
  expect(document.body.className).toBe('');
});
