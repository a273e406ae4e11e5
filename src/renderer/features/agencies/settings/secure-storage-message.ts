/*
 * Puts a message on a card's status line when secrets cannot be stored. Without diagnostics it
 * names the store to check on the user's platform; with them it names the backend and puts the
 * details in the tooltip.
 */
import type { CredentialStatus } from '../../../../shared/records/agency.ts';
import { ui } from '../../../../shared/ui.ts';
import type { StatusLine } from './connection-card.ts';

/**
 * The keys are the platform names that Node uses. A platform without an entry, or none at all,
 * gets the general text.
 */
const STORES: ReadonlyMap<string, string> = new Map([
  ['darwin', ui('Secure storage unavailable · check that macOS Keychain is unlocked and accessible')],
  ['win32', ui('Secure storage unavailable · check that Windows secure storage is unlocked and accessible')],
  ['linux', ui('Secure storage unavailable · check that Linux keyring is unlocked and accessible')],
]);

/** Tells which store for secrets is missing, in the tooltip with all that is known of it. */
export function showStorageUnavailable(status: StatusLine, { platform = '', diagnostics }: CredentialStatus): void {
  if (!diagnostics) {
    const other = ui('Secure storage unavailable · check that system secure storage is unlocked and accessible');
    status.show(STORES.get(platform) ?? other, 'error');
    return;
  }
  const { appPath, packaged, shellVersion, backend, syncAvailable, asyncAvailable } = diagnostics;
  status.show(ui`${backend} unavailable · Chromium ${shellVersion}`, 'error');
  // Line breaks in a title show as separate lines in the tooltip.
  status.element.title = [
    `App: ${appPath}`,
    `Packaged: ${packaged}`,
    `Chromium: ${shellVersion}`,
    `Backend: ${backend}`,
    `Synchronous available: ${syncAvailable}`,
    `Asynchronous available: ${asyncAvailable}`,
  ].join('\n');
}
