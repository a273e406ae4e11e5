import { textOf } from '../../../../shared/rules/text.ts';
import { ui } from '../../../../shared/ui.ts';
import type { WorkspaceContext } from '../../../runtime/context.ts';
import { element } from '../../../runtime/elements.ts';
import { createAdobeMethod } from './adobe-method.ts';
import type { Connections } from './agency-connections.ts';
import type { MakeCard } from './connection-card.ts';
import { field } from './connection-form.ts';
import { type ConnectionCard, createCredentialCard } from './credential-card.ts';
import { createSessionCard } from './session-card.ts';

const CONTRIBUTOR = ui('Contributor username or email');
const PASSWORD = ui('Password');
const TEST = ui('Test credentials');
const MISSING_PASSWORD = ui(
  'Enter a password to test new credentials, or use the saved username to test the saved login',
);
const VERIFIED = ui('Credentials verified · not saved yet');
const FAILED = ui('Could not verify these credentials.');
const TESTING_FTPS = ui('Testing secure FTPS login…');

/** The cards of the agencies that the program reaches by itself, in the order of their names. */
export function createBuiltInCards(
  context: WorkspaceContext,
  connections: Connections,
  makeCard: MakeCard,
): ConnectionCard[] {
  return [
    createAdobeCard(context, connections, makeCard),
    createAmazingAerialsCard(context, connections, makeCard),
    createGettyCard(context, connections, makeCard),
    createPond5Card(context, connections, makeCard),
    createShutterstockCard(context, connections, makeCard),
  ];
}

function createShutterstockCard(context: WorkspaceContext, connections: Connections, makeCard: MakeCard) {
  const { api } = context;
  return createCredentialCard(context, connections, makeCard, {
    agency: 'Shutterstock',
    id: 'shutterstock-connection-card',
    title: ui('Shutterstock FTPS'),
    help: ui(
      'Connect Ferlane to your Shutterstock Contributor account using explicit FTPS. After login verification, the credentials will be encrypted and stored with this computer’s secure storage',
    ),
    labels: { username: CONTRIBUTOR, password: PASSWORD, test: TEST },
    server: { resetLabel: ui('Reset Shutterstock server and port') },
    texts: {
      testing: TESTING_FTPS,
      missingPassword: MISSING_PASSWORD,
      verified: VERIFIED,
      failed: FAILED,
      saved: ui('Shutterstock credentials saved securely'),
      removed: ui('Shutterstock credentials removed'),
      unreadable: 'Unable to check Shutterstock credential status:',
    },
    getStatus: api.getShutterstockCredentialsStatus,
    test: api.testShutterstockCredentials,
    testSaved: () => api.checkSavedAgencyConnection('Shutterstock'),
    save: api.saveShutterstockCredentials,
    clear: api.clearShutterstockCredentials,
  });
}

function createPond5Card(context: WorkspaceContext, connections: Connections, makeCard: MakeCard) {
  const { api } = context;
  return createCredentialCard(context, connections, makeCard, {
    agency: 'Pond5',
    id: 'pond5-connection-card',
    title: ui('Pond5 FTPS'),
    help: ui(
      'Connect Ferlane to your Pond5 contributor account using explicit FTPS. After login verification, the credentials will be encrypted and stored with this computer’s secure storage.',
    ),
    labels: { username: CONTRIBUTOR, password: PASSWORD, test: TEST },
    server: { resetLabel: ui('Reset Pond5 server and port') },
    texts: {
      testing: TESTING_FTPS,
      missingPassword: MISSING_PASSWORD,
      verified: VERIFIED,
      failed: FAILED,
      saved: ui('Pond5 credentials saved securely'),
      removed: ui('Pond5 credentials removed'),
      unreadable: 'Unable to check Pond5 FTPS credential status:',
    },
    getStatus: api.getPond5CredentialsStatus,
    test: api.testPond5Credentials,
    testSaved: () => api.checkSavedAgencyConnection('Pond5'),
    save: api.savePond5Credentials,
    clear: api.clearPond5Credentials,
  });
}

function createGettyCard(context: WorkspaceContext, connections: Connections, makeCard: MakeCard) {
  const { api } = context;
  return createCredentialCard(context, connections, makeCard, {
    agency: 'Getty Images / iStock',
    id: 'getty-connection-card',
    title: ui('Getty Images / iStock browser upload'),
    help: ui(
      'Connect through the Getty contributor website. Browser upload is the only supported connection for Getty Images. Test login opens a visible Getty sign-in window and submits these details automatically. Complete any verification Getty requests. After a successful test, save the credentials encrypted with this computer’s secure storage.',
    ),
    labels: { username: ui('Getty Images username or email'), password: PASSWORD, test: ui('Test login') },
    texts: {
      testing: ui('Opening Getty sign-in and testing login… Complete any verification in the browser.'),
      missingPassword: MISSING_PASSWORD,
      verified: ui('Login verified · credentials not saved yet'),
      failed: ui('Could not verify this Getty Images login.'),
      saved: ui('Getty Images credentials saved securely'),
      removed: ui('Getty Images credentials removed'),
      unreadable: 'Unable to check Getty Images browser credentials:',
    },
    getStatus: api.getGettyCredentialsStatus,
    test: ({ username, password }) => api.testGettyCredentials({ username, password }),
    testSaved: (username) => api.testGettyCredentials({ username, password: '' }),
    save: ({ username, password }) => api.saveGettyCredentials({ username, password }),
    clear: api.clearGettyCredentials,
  });
}

function createAdobeCard(context: WorkspaceContext, connections: Connections, makeCard: MakeCard): ConnectionCard {
  const { api } = context;
  const method = createAdobeMethod(context, connections);
  const browser = createSessionCard(context, connections, makeCard, {
    agency: 'Adobe Stock',
    id: 'adobe-browser-connection-card',
    title: ui('Adobe Stock browser upload'),
    help: ui(
      'Sign in once on Adobe’s website. This app keeps the browser session for later uploads. A sign-in window closes after Adobe confirms the session. Queued uploads reuse its cookies. If Adobe expires the session, sign in again here. Your Adobe ID password is not stored by Ferlane.',
    ),
    before: [method.box],
    signIn: ui('Sign in to Adobe'),
    texts: {
      waiting: ui('Waiting for Adobe sign-in…'),
      checking: ui('Checking Adobe session…'),
      notOpened: ui('Could not open Adobe sign-in'),
      notChecked: ui('Could not check Adobe session'),
      cleared: ui('Adobe Stock browser session cleared'),
    },
    getStatus: api.getAdobeBrowserSessionStatus,
    login: api.loginAdobeBrowser,
    check: api.checkAdobeBrowserSession,
    clear: api.clearAdobeBrowserSession,
    whenSignedIn: method.preferBrowserWithoutSftp,
  });
  const server = createCredentialCard(context, connections, makeCard, {
    agency: 'Adobe Stock',
    id: 'adobe-connection-card',
    title: 'Adobe Stock',
    help: ui(
      'Adobe Stock uses SFTP (SSH). After login verification, the credentials will be encrypted and stored with this computer’s secure storage.',
    ),
    before: [
      element('p', {}, ui('Choose SFTP or browser upload for queued assets. Each method has its own login below.')),
      element('div', { className: 'connection-form' }, method.choice),
    ],
    after: [browser.card],
    labels: { username: ui('SFTP login ID'), password: ui('Generated SFTP password'), test: TEST },
    server: { resetLabel: ui('Reset Adobe SFTP server and port') },
    texts: {
      testing: ui('Testing secure SFTP login…'),
      missingPassword: ui(
        'Enter a password to test new credentials, or use the saved login ID to test the saved login',
      ),
      verified: VERIFIED,
      failed: FAILED,
      saved: ui('Adobe Stock credentials saved securely'),
      removed: ui('Adobe Stock credentials removed'),
      unreadable: 'Unable to check Adobe Stock SFTP credential status:',
    },
    getStatus: api.getAdobeCredentialsStatus,
    test: api.testAdobeCredentials,
    testSaved: () => api.checkSavedAgencyConnection('Adobe Stock'),
    save: api.saveAdobeCredentials,
    clear: api.clearAdobeCredentials,
  });
  return {
    card: server.card,
    async refresh() {
      await Promise.allSettled([method.refresh(), server.refresh(), browser.refresh()]);
    },
  };
}

const AMAZING_AERIALS_SITE = 'portals.amazingAerialsSite';

function createAmazingAerialsCard(context: WorkspaceContext, connections: Connections, makeCard: MakeCard) {
  const { api } = context;
  const site = element('input', {
    type: 'text',
    inputMode: 'url',
    autocomplete: 'off',
    spellcheck: false,
    placeholder: ui('As your browser shows it'),
    onchange: () => void api.saveAppPreference(AMAZING_AERIALS_SITE, site.value.trim()),
  });
  return createSessionCard(context, connections, makeCard, {
    agency: 'AmazingAerials',
    id: 'amazing-aerial-connection-card',
    title: ui('AmazingAerials browser upload'),
    help: ui(
      'AmazingAerials has no FTP: files are uploaded through its website. Sign in once in the window that opens (you receive a code by email). Ferlane keeps the browser session and reuses it for later uploads. Add the title, keywords and location on the AmazingAerials website after the upload.',
    ),
    before: [field(ui('Website address'), site)],
    signIn: ui('Sign in to AmazingAerials'),
    texts: {
      waiting: ui('Waiting for AmazingAerials sign-in…'),
      checking: ui('Checking AmazingAerials session…'),
      notOpened: ui('Could not open the AmazingAerials sign-in'),
      notChecked: ui('Could not check the AmazingAerials session'),
      cleared: ui('AmazingAerials browser session cleared'),
    },
    async getStatus() {
      site.value = textOf(await api.getAppPreference(AMAZING_AERIALS_SITE));
      return api.getAmazingAerialBrowserSessionStatus();
    },
    login: api.loginAmazingAerialBrowser,
    check: api.checkAmazingAerialBrowserSession,
    clear: api.clearAmazingAerialBrowserSession,
  });
}
