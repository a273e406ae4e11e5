import type { Desktop } from '../../desktop/types.ts';
import { portalHosts } from '../configuration.ts';
import { createPortals } from '../features/portals/portals.ts';
import type { PageMessages } from '../ipc/page-messages.ts';
import type { GetDatabase, Library } from '../persistence/operations.ts';
import { currentLanguage } from '../translation/translate.ts';

const GETTY_BATCHES = 'uploads.gettyBatches';

/** The agencies' web portals, and what the library keeps of them. */
export function createPortalServices(desktop: Desktop, messages: PageMessages, getDatabase: GetDatabase) {
  const { app } = desktop;
  const { portals, gettyBatches } = createPortals({
    portals: desktop.portals,
    hosts: portalHosts(app.isPackaged()),
    appRoot: app.appRoot(),
    getLanguage: () => currentLanguage(getDatabase),
    onGettyClosed: () =>
      messages.toAll('onAgencyConnectionStatus', {
        agency: 'Getty Images / iStock',
        result: { state: 'deferred' },
      }),
  });
  return {
    portals,
    /** From now on the batches are kept in this library. */
    restoreBatches: (library: Library) => {
      gettyBatches.set(library.getPreference(GETTY_BATCHES));
      gettyBatches.setChangeHandler((cache) => getDatabase()?.savePreference(GETTY_BATCHES, cache));
    },
  };
}
