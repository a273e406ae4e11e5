import { ui } from '../../../../shared/ui.ts';
import type { WorkspaceContext } from '../../../runtime/context.ts';
import { element } from '../../../runtime/elements.ts';
import type { Connections } from './agency-connections.ts';
import { field } from './connection-form.ts';

type AdobeMethod = 'sftp' | 'browser';

const PREFERENCE = 'uploads.adobeMethod';

/** How files go to Adobe Stock: chosen in a list, and by a box on the card of the second way. */
export function createAdobeMethod({ api }: Pick<WorkspaceContext, 'api'>, connections: Connections) {
  const select = element(
    'select',
    { onchange: () => void save(select.value === 'browser' ? 'browser' : 'sftp') },
    element('option', { value: 'sftp' }, ui('SFTP')),
    element('option', { value: 'browser' }, ui('Browser')),
  );
  const preferred = element('input', {
    type: 'checkbox',
    onchange: () => void save(preferred.checked ? 'browser' : 'sftp'),
  });

  function show(method: AdobeMethod): void {
    select.value = method;
    preferred.checked = method === 'browser';
  }

  async function save(method: AdobeMethod): Promise<void> {
    show(method);
    await api.saveAppPreference(PREFERENCE, method);
    connections.changed('Adobe Stock');
  }

  async function refresh(): Promise<void> {
    const stored = await api.getAppPreference(PREFERENCE);
    if (stored === 'browser' || stored === 'sftp') show(stored);
  }

  return {
    choice: field(ui('Upload method for Adobe Stock'), select),
    box: element('label', { className: 'check whole-row' }, preferred, ui('Make this the preferred upload method')),
    refresh,
    /** Whoever signs in with the browser and has no other login wants to upload that way. */
    async preferBrowserWithoutSftp(): Promise<void> {
      const [login, method] = await Promise.all([api.getAdobeCredentialsStatus(), api.getAppPreference(PREFERENCE)]);
      // With a locked keychain nobody knows of one.
      const hasNone = login.secureStorageAvailable && !login.configured && !login.error;
      if (hasNone && method !== 'browser') await save('browser');
    },
  };
}
