import { join } from 'node:path';
import type {
  ConnectionCheck,
  ConnectionTest,
  CustomAgency,
  CustomAgencyEntry,
  CustomAgencyLogin,
  ServerAddress,
} from '../../../shared/records/agency.ts';
import { itemsOf } from '../../../shared/rules/text.ts';
import { ui } from '../../../shared/ui.ts';
import { errorCode, isRecord } from '../../../shared/values.ts';
import { HostKeyChanged } from '../../integrations/transports/server-connection.ts';
import type { ConnectionResults } from './connection-results.ts';
import { agencyNameOf, customAgencyInput, isProtocol, isSame, presetNames, protocolOf } from './custom-agency-login.ts';
import { createLoginFile } from './login-file.ts';
import { serverRefusal } from './server-refusal.ts';
import { signInOnce } from './sign-in-once.ts';
import { createTestedLogin } from './tested-login.ts';
import type { AgencyConnectionsDependencies } from './types.ts';

/** A saved login. SFTP: with the server's key as the test has seen it, the only one accepted from then on. */
export interface CustomAgencyConnection extends CustomAgencyLogin {
  hostKey: string | null;
}

type SavedLogins = Record<string, CustomAgencyConnection>;

/** The agencies whose server the user enters: presets, and those of their own. Their logins lie in one file. */
export function createCustomAgencies(dependencies: AgencyConnectionsDependencies, results: ConnectionResults) {
  const { getDatabase, uploadLog } = dependencies;
  const file = createLoginFile<SavedLogins>(join(dependencies.userData, 'custom-agency-credentials.enc'), dependencies);
  const tested = createTestedLogin<CustomAgencyLogin, string | null>();

  /** A map: an agency may be called "constructor". */
  const readAll = async (): Promise<Map<string, CustomAgencyConnection>> => {
    try {
      return new Map(Object.entries(await file.read()));
    } catch (error) {
      if (errorCode(error) === 'ENOENT') return new Map();
      throw error;
    }
  };
  /** What the server has shown before, to whichever of the agencies. */
  const knownHostKey = async (login: CustomAgencyLogin): Promise<string | null> => {
    // What cannot be read pins nothing: else it could never be replaced.
    const saved = await readAll().catch(() => new Map<string, CustomAgencyConnection>());
    return [...saved.values()].find((known) => isSameServer(known, login))?.hostKey ?? null;
  };
  const entries = () =>
    itemsOf(getDatabase()?.getPreference('agency.custom')).filter(
      (entry): entry is CustomAgency & Record<string, unknown> => isRecord(entry) && typeof entry.name === 'string',
    );
  const saveEntry = ({ name, protocol, host, port, username, folder }: CustomAgencyLogin) => {
    const others = entries().filter((entry) => !isSame(entry.name, name));
    getDatabase()?.savePreference('agency.custom', [...others, { name, protocol, host, port, username, folder }]);
  };

  async function remove(givenName: string, alsoRemove: (name: string) => void): Promise<{ ok: true; name: string }> {
    const name = String(givenName ?? '').trim();
    if (!entries().some((entry) => entry.name === name)) throw new Error(ui('Custom agency not found.'));
    await file.change((saved) => {
      const logins = new Map(Object.entries(saved ?? {}));
      logins.delete(name);
      alsoRemove(name);
      return logins.size > 0 ? Object.fromEntries(logins) : null;
    });
    tested.clear();
    results.clearAgencyConnectionResult(name);
    uploadLog('info', 'credentials.removed', { agency: name });
    return { ok: true, name };
  }

  return {
    /** Undefined when nothing is saved under exactly this name. */
    find: async (name: string) => (await readAll()).get(name),

    async list(): Promise<CustomAgencyEntry[]> {
      const secureStorageAvailable = await dependencies.isSecureStorageAvailable();
      const saved = await readAll().catch(() => null);
      return entries().map((entry) => {
        const login = [...(saved?.values() ?? [])].find(({ name }) => isSame(name, entry.name));
        const { protocol, host, port, username, folder } = login ?? entry;
        return {
          name: entry.name,
          ...(protocol !== undefined && { protocol }),
          ...(host !== undefined && { host }),
          ...(port !== undefined && { port }),
          ...(username !== undefined && { username }),
          ...(folder !== undefined && { folder }),
          configured: login !== undefined,
          credentialsUnreadable: saved === null,
          secureStorageAvailable,
        };
      });
    },

    async test(input: CustomAgencyLogin, trustedFingerprint = ''): Promise<ConnectionTest> {
      tested.clear();
      const name = agencyNameOf(input);
      try {
        const login = customAgencyInput(input);
        // Only a server that is not known yet may show any key. It is kept when the login is saved.
        const expected = hostKeyOf(trustedFingerprint) || (await knownHostKey(login));
        const { hostKey } = await signInOnce(dependencies.connect, { ...login, hostKey: expected });
        tested.fill(login, hostKey);
        results.recordAgencyConnectionResult(name, true, login.protocol);
        return { ok: true };
      } catch (error) {
        const protocol = protocolOf(input);
        // A mistyped password says nothing about the login that is saved.
        const isSaved = await readAll().then(
          (saved) => saved.has(name),
          () => true,
        );
        if (name && !isSaved) {
          results.recordAgencyConnectionResult(name, false, isProtocol(protocol) ? protocol : undefined);
        }
        const newFingerprint = error instanceof HostKeyChanged && fingerprintOf(error.hostKey);
        return { ok: false, error: serverRefusal(error), ...(newFingerprint && { newFingerprint }) };
      }
    },

    async save(input: CustomAgencyLogin): Promise<{ ok: true; name: string }> {
      const login = customAgencyInput(input);
      const { name } = login;
      const found = tested.proofFor(login);
      if (!found) throw new Error(ui('Test this connection successfully before saving it.'));
      const database = getDatabase();
      let isNew = false;
      try {
        await file.change((saved) => {
          const logins = new Map(Object.entries(saved ?? {}));
          const names = [...logins.keys(), ...(database?.agencyNames ?? [])];
          if (names.some((known) => known !== name && isSame(known, name))) {
            throw new Error(ui('An agency with this name already exists.'));
          }
          // The library first: a login without its agency would be seen and removed by nobody.
          isNew = database?.addCustomAgency(name) ?? false;
          const hostKey = found.proof;
          const others = [...logins].map(([other, known]) => [
            other,
            hostKey && isSameServer(known, login) ? { ...known, hostKey } : known,
          ]);
          return { ...Object.fromEntries(others), [name]: { ...login, hostKey } };
        });
      } catch (error) {
        if (isNew) database?.removeCustomAgency(name);
        throw error;
      }
      saveEntry(login);
      tested.clear();
      results.recordAgencyConnectionResult(name, true, login.protocol);
      uploadLog('info', 'credentials.saved', { agency: name });
      return { ok: true, name };
    },

    /** The agency stays, with all that it has received. */
    removeLogin: (name: string) => remove(name, () => {}),

    /** An agency of the user's own, also one whose login was lost. */
    removeAgency: (name: string) =>
      remove(name, (known) => {
        if (presetNames.includes(known) || !getDatabase()?.removeCustomAgency(known)) {
          throw new Error(ui('Could not remove the custom agency.'));
        }
      }),

    /** Whether the saved login still opens the server. */
    async check(name: string): Promise<ConnectionCheck> {
      const login = (await readAll()).get(name);
      if (!login) return { state: 'credentials-required' };
      try {
        await signInOnce(dependencies.connect, login);
        results.recordAgencyConnectionResult(name, true, login.protocol);
        return { state: 'connected' };
      } catch (error) {
        results.recordAgencyConnectionResult(name, false, login.protocol);
        return { state: 'check-failed', message: serverRefusal(error) };
      }
    },
  };
}

const isSameServer = (a: ServerAddress, b: ServerAddress): boolean => isSame(a.host, b.host) && a.port === b.port;

/** As servers' owners publish it. */
const fingerprintOf = (hostKey: string): string =>
  `SHA256:${Buffer.from(hostKey, 'hex').toString('base64').replace(/=+$/, '')}`;

const hostKeyOf = (fingerprint: string): string =>
  Buffer.from(fingerprint.replace('SHA256:', ''), 'base64').toString('hex');
