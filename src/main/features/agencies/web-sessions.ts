import type {
  AgencyConnectionResult,
  BrowserSessionStatus,
  ConnectionCheck,
  ConnectionTest,
} from '../../../shared/records/agency.ts';
import { ui } from '../../../shared/ui.ts';
import { errorText } from '../../../shared/values.ts';
import type { UploadLog } from '../../diagnostics/upload-diagnostics.ts';
import type { BrowserSessionCheck } from '../portals/types.ts';
import type { ConnectionResults } from './connection-results.ts';

/** An agency whose web site the user signs in to by hand; no password is kept. */
interface WebAgency {
  name: 'Adobe Stock' | 'AmazingAerials';
  login(): Promise<unknown>;
  check(): Promise<BrowserSessionCheck>;
  clear(): Promise<void>;
  unverified: string;
  signedOut: string;
  /** Whether a sign-in that came to nothing ends what was known of an earlier one. */
  forgetsOnFailure: boolean;
}

export function createWebSession(
  agency: WebAgency,
  uploadLog: UploadLog,
  { recordAgencyConnectionResult, resultOf, clearAgencyConnectionResult }: ConnectionResults,
) {
  const { name } = agency;
  const record = (ok: boolean) => recordAgencyConnectionResult(name, ok, 'Browser');

  /** Records only what was decided: without a connection, the user stays signed in. */
  const check = async (): Promise<BrowserSessionCheck & { lastConnection: AgencyConnectionResult | null }> => {
    const found = await agency.check();
    return { ...found, lastConnection: found.error ? resultOf(name, 'Browser') : record(found.configured) };
  };

  return {
    check,
    status(): BrowserSessionStatus {
      const lastConnection = resultOf(name, 'Browser');
      return { configured: lastConnection?.status === 'connected', lastConnection };
    },

    async login(): Promise<ConnectionTest> {
      try {
        await agency.login();
        const { configured, error } = await agency.check();
        if (!configured) throw new Error(error ?? agency.unverified);
      } catch (error) {
        if (agency.forgetsOnFailure) record(false);
        else uploadLog('warn', 'browser.login-incomplete', { agency: name, error: errorText(error) });
        return { ok: false, error: errorText(error) };
      }
      record(true);
      uploadLog('info', 'browser.login-completed', { agency: name });
      return { ok: true };
    },

    async clear(): Promise<{ ok: true }> {
      await agency.clear();
      clearAgencyConnectionResult(name, 'Browser');
      uploadLog('info', 'browser.session-cleared', { agency: name });
      return { ok: true };
    },

    /** The same check as the upload queue shows it. */
    async connection(): Promise<ConnectionCheck> {
      const { configured, error } = await check();
      if (error) return { state: 'check-failed', message: error };
      return configured ? { state: 'connected' } : { state: 'credentials-required', message: agency.signedOut };
    },
  };
}

export const adobeTexts = {
  unverified: ui('Adobe sign-in could not be verified. Try signing in again.'),
  signedOut: ui('Sign in to Adobe Stock in Agency settings.'),
};
export const amazingAerialsTexts = {
  unverified: ui('AmazingAerials sign-in could not be verified. Try again.'),
  signedOut: ui('Sign in to AmazingAerials in Agency settings.'),
};
