/*
 * Builds the agency portals and ties two things to the library: the Getty batches and the site
 * entered for Amazing Aerials. The portals are made while no library need be open, so language and
 * site are looked up through `getDatabase` at the time of use. The caller hands over the opened
 * library later, through `restoreBatches`.
 */
import type { Desktop } from '../../desktop/types.ts';
import { textOf } from '../../shared/rules/text.ts';
import { type PortalHosts, portalHosts } from '../configuration.ts';
import { createPortals } from '../features/portals/portals.ts';
import type { PageMessages } from '../ipc/page-messages.ts';
import type { GetDatabase, Library } from '../persistence/operations.ts';
import { currentLanguage } from '../translation/translate.ts';

const GETTY_BATCHES = 'uploads.gettyBatches';
const AMAZING_AERIALS_SITE = 'portals.amazingAerialsSite';

/** The agencies' web portals, and what the library keeps of them. */
export function createPortalServices(desktop: Desktop, messages: PageMessages, getDatabase: GetDatabase) {
  const { app } = desktop;
  const hosts = portalHosts(app.isPackaged());
  const { portals, gettyBatches } = createPortals({
    portals: desktop.portals,
    hosts: { ...hosts, amazingAerials: withEnteredSite(hosts.amazingAerials, getDatabase) },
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
      // Asks for the library at each change instead of keeping the one passed in. With none open,
      // the change is not saved.
      gettyBatches.setChangeHandler((cache) => getDatabase()?.savePreference(GETTY_BATCHES, cache));
    },
  };
}

const HOST = /^(?:https:\/\/)?([a-z\d-]+(?:\.[a-z\d-]+)+)(?:\/|$)/i;

/** Read anew each time: the user may change it while the program runs. */
function withEnteredSite(
  known: PortalHosts['amazingAerials'],
  getDatabase: GetDatabase,
): PortalHosts['amazingAerials'] {
  const entered = () => HOST.exec(textOf(getDatabase()?.getPreference(AMAZING_AERIALS_SITE)).trim())?.[1];
  return {
    ...known,
    // A getter, so a new entry counts at the next read. Spreading the returned object would fix
    // the value of that moment.
    get site() {
      return entered() ?? known.site;
    },
    get domain() {
      return entered()?.replace(/^www\./i, '') ?? known.domain;
    },
  };
}
