import { join } from 'node:path';
import type { WebLogin, WebLoginTest } from '../../../shared/records/agency.ts';
import { ui } from '../../../shared/ui.ts';
import { errorCode } from '../../../shared/values.ts';
import type { ConnectionResults } from './connection-results.ts';
import { credentialStatus } from './credential-status.ts';
import { createLoginFile } from './login-file.ts';
import { createTestedLogin } from './tested-login.ts';
import type { AgencyConnectionsDependencies } from './types.ts';

const DETAILS = { agency: 'Getty Images / iStock', connectionType: 'Browser' } as const;
const { agency, connectionType } = DETAILS;

/** The login for Getty's web site, which an upload signs in with. */
export function createGettyLogin(dependencies: AgencyConnectionsDependencies, results: ConnectionResults) {
  const { uploadLog, isSecureStorageAvailable, portals } = dependencies;
  const path = join(dependencies.userData, 'getty-images-browser-credentials.enc');
  const file = createLoginFile<WebLogin>(path, dependencies);
  const tested = createTestedLogin<WebLogin>();
  const trimmed = (input: WebLogin): WebLogin => ({
    username: String(input?.username ?? '').trim(),
    password: String(input?.password ?? ''),
  });

  return {
    /** Also the login that has just been tested and is not saved yet. */
    async read(): Promise<WebLogin> {
      try {
        return await file.read();
      } catch (error) {
        const current = errorCode(error) === 'ENOENT' ? tested.current() : null;
        if (current) return current;
        throw error;
      }
    },

    status: () => credentialStatus({ title: 'Getty Images browser', read: file.read }, dependencies),

    async test(input: WebLogin): Promise<WebLoginTest> {
      let login = trimmed(input);
      tested.clear();
      const kept = login.username && !login.password ? await file.read().catch(() => null) : null;
      const isSaved = Boolean(kept?.password) && kept?.username === login.username;
      if (kept && isSaved) login = kept;
      if (!login.username || !login.password) return { ok: false, error: INCOMPLETE };
      if (!(await isSecureStorageAvailable())) {
        return { ok: false, error: ui('Secure credential storage is unavailable on this device.') };
      }
      uploadLog('info', 'credentials.test-started', DETAILS);
      const result = await portals.testGettyBrowserCredentials(login.username, login.password);
      results.recordAgencyConnectionResult(agency, result.ok, connectionType);
      if (result.ok && !isSaved) tested.fill(login, null);
      const error = result.ok ? null : result.error;
      uploadLog(result.ok ? 'info' : 'warn', 'credentials.test-finished', { ...DETAILS, ok: result.ok, error });
      return { ...result, saved: isSaved };
    },

    async save(input: WebLogin): Promise<{ ok: true; username: string }> {
      const login = trimmed(input);
      if (!login.username || !login.password) throw new Error(INCOMPLETE);
      if (!tested.proofFor(login)) {
        tested.clear();
        throw new Error(ui('Test this Getty Images login successfully before saving it.'));
      }
      await file.change(() => login);
      tested.clear();
      uploadLog('info', 'credentials.saved', DETAILS);
      return { ok: true, username: login.username };
    },

    async clear(): Promise<{ ok: true }> {
      tested.clear();
      await file.remove();
      await portals.clearGettyBrowserSession();
      results.clearAgencyConnectionResult(agency);
      uploadLog('info', 'credentials.removed', DETAILS);
      return { ok: true };
    },
  };
}

const INCOMPLETE = ui('Enter both your Getty Images username and password.');
