// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import type { WorkspaceApi } from '../../../../shared/bridge/workspace.ts';
import type {
  ConnectionTest,
  CredentialStatus,
  CustomAgencyEntry,
  CustomAgencyLogin,
} from '../../../../shared/records/agency.ts';
import type { WorkspaceBindings } from '../../../runtime/context.ts';
import { createRendererContext } from '../../../runtime/create-context.ts';
import { createAdobeMethod } from './adobe-method.ts';
import { createConnections } from './agency-connections.ts';
import { createBuiltInCards } from './built-in-cards.ts';
import { createConnectionCards } from './connection-card.ts';
import { createSavedAgencyCard } from './saved-agency-card.ts';

const servers = {
  Shutterstock: { host: 'ftps.example', port: 21 },
  '123RF': { host: 'ftp.example', port: 21 },
  '123RF Video': { host: 'video.example', port: 2022 },
};

const switchedOn: string[] = [];
const removals = { whenLoginRemoved: async () => {}, whenAgencyRemoved: async () => {} };

async function open(api: Partial<WorkspaceApi>) {
  const context = createRendererContext({ getAgencyServers: async () => servers, ...api } as WorkspaceApi);
  context.bindings = { showMoveToast: vi.fn() } as unknown as WorkspaceBindings;
  const connections = createConnections(
    context.api,
    () => {},
    (agency) => switchedOn.push(agency),
  );
  await connections.loadServers();
  return { context, connections, makeCard: createConnectionCards() };
}

const button = (card: HTMLElement, label: string) =>
  [...card.querySelectorAll('button')].find(({ textContent }) => textContent === label) as HTMLButtonElement;
const statusOf = (card: HTMLElement) => card.querySelector('[role=status]')?.textContent;

function type(card: HTMLElement, label: string, text: string): void {
  const field = [...card.querySelectorAll('label')].find(({ firstChild }) => firstChild?.textContent === label);
  const input = field?.querySelector('input') as HTMLInputElement;
  input.value = text;
  input.dispatchEvent(new Event('input', { bubbles: true }));
}

async function openShutterstock(status: CredentialStatus, api: Partial<WorkspaceApi> = {}) {
  const { context, connections, makeCard } = await open({
    getShutterstockCredentialsStatus: async () => status,
    ...api,
  });
  const cards = createBuiltInCards(context, connections, makeCard);
  const [shutterstock] = cards.filter(({ card }) => card.dataset.agency === 'Shutterstock');
  await shutterstock?.refresh();
  return shutterstock?.card as HTMLElement;
}

test('a saved login is tested without its password, as long as the form names the same account and server', async () => {
  const checkSavedAgencyConnection = vi.fn(async () => ({ state: 'connected' as const }));
  const card = await openShutterstock(
    { configured: true, secureStorageAvailable: true, username: 'ann', host: 'own.example', port: 21 },
    { checkSavedAgencyConnection },
  );
  expect(statusOf(card)).toBe('Credentials saved · ann');
  button(card, 'Test credentials').click();
  await vi.waitFor(() => expect(statusOf(card)).toBe('Saved credentials verified'));
  expect(button(card, 'Save credentials').disabled).toBe(true);

  type(card, 'Server', 'other.example');
  expect(statusOf(card)).toBe('Credentials changed — test them again before saving');
  card.querySelector('input')?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
  expect(statusOf(card)).toBe(
    'Enter a password to test new credentials, or use the saved username to test the saved login',
  );
  expect(checkSavedAgencyConnection).toHaveBeenCalledOnce();
});

test.each([
  [{ configured: false, secureStorageAvailable: true, error: 'Saved credentials could not be read.' }, false],
  [{ configured: false, secureStorageAvailable: true }, true],
])('a login that cannot be read any more can still be removed: %o', async (status, isHidden) => {
  expect(button(await openShutterstock(status), 'Remove saved credentials').hidden).toBe(isHidden);
});

test('a new login can be tested while the system’s store of secrets is locked: the form names the server', async () => {
  const card = await openShutterstock({ configured: false, secureStorageAvailable: false, platform: 'linux' });
  const values = [...card.querySelectorAll('input')].map(({ value }) => value);
  expect(values).toEqual(['', '', 'ftps.example', '21']);
});

test.each<[string, CredentialStatus, number]>([
  ['no other login', { configured: false, secureStorageAvailable: true }, 1],
  ['a saved one', { configured: true, secureStorageAvailable: true }, 0],
  ['perhaps one that is locked away', { configured: false, secureStorageAvailable: false }, 0],
])(
  'whoever is signed in to Adobe’s web site and has %s uploads that way only without another one',
  async (_, status, saves) => {
    const saveAppPreference = vi.fn(async () => true);
    const { context, connections } = await open({
      getAdobeCredentialsStatus: async () => status,
      getAppPreference: async () => null,
      saveAppPreference,
    });
    await createAdobeMethod(context, connections).preferBrowserWithoutSftp();
    expect(saveAppPreference).toHaveBeenCalledTimes(saves);
  },
);

test('one login is tested and saved at both servers of an agency that has two', async () => {
  const asked: string[] = [];
  let isVideoServerUp = false;
  const { context, connections, makeCard } = await open({
    async testCustomAgency({ name, host, port }: CustomAgencyLogin): Promise<ConnectionTest> {
      asked.push(`test ${host}:${port}`);
      return name === '123RF' || isVideoServerUp ? { ok: true } : { ok: false, error: 'Connection refused.' };
    },
    async saveCustomAgency({ name }: CustomAgencyLogin) {
      asked.push(`save ${name}`);
      return { ok: true, name };
    },
  });
  const entry = (name: string): CustomAgencyEntry => ({
    name,
    configured: false,
    credentialsUnreadable: false,
    secureStorageAvailable: true,
  });
  const card = createSavedAgencyCard(context, {
    connections,
    makeCard,
    entries: [entry('123RF'), entry('123RF Video')],
    ...removals,
  });
  type(card, 'Contributor username or email', 'ann');
  type(card, 'Password', ' secret ');
  button(card, 'Test connection').click();
  await vi.waitFor(() => expect(statusOf(card)).toBe('video.example: Connection refused.'));

  isVideoServerUp = true;
  button(card, 'Test connection').click();
  await vi.waitFor(() => expect(statusOf(card)).toBe('Connected · ready to save'));
  asked.length = 0;
  card.querySelector('form')?.dispatchEvent(new Event('submit'));
  await vi.waitFor(() => expect(statusOf(card)).toBe('Credentials saved · ann'));
  expect(switchedOn).toEqual(['123RF']);
  expect(asked).toEqual(['test ftp.example:21', 'save 123RF', 'test video.example:2022', 'save 123RF Video']);
});

test('a test counts only for the values that are still in the form', async () => {
  let answer = (_: ConnectionTest) => {};
  const { context, connections, makeCard } = await open({
    testCustomAgency: () => new Promise((resolve) => (answer = resolve)),
  });
  const entry = { name: 'Mine', configured: false, credentialsUnreadable: false, secureStorageAvailable: true };
  const card = createSavedAgencyCard(context, { connections, makeCard, entries: [entry], ...removals });
  for (const [label, text] of Object.entries({
    'Contributor username or email': 'ann',
    Password: 'a',
    Server: 'b.example',
  }))
    type(card, label, text);
  button(card, 'Test connection').click();
  type(card, 'Password', 'other');
  answer({ ok: true });
  await new Promise((resolve) => setTimeout(resolve));
  expect([statusOf(card), button(card, 'Save credentials').disabled]).toEqual(['Changes not tested', true]);
});
