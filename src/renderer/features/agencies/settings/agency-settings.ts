import { agencyNamed, isVideoServer } from '../../../../shared/agencies/index.ts';
import type { AgencyInclusionFlags, CustomAgencyEntry } from '../../../../shared/records/agency.ts';
import { ui } from '../../../../shared/ui.ts';
import { coalesced } from '../../../runtime/coalesced.ts';
import type { WorkspaceContext } from '../../../runtime/context.ts';
import { element } from '../../../runtime/elements.ts';
import { dropCustomAgency, storeCustomAgency } from '../agency-list.ts';
import { createAgencyRegistry } from '../agency-registry.ts';
import { createAddAgencyCard } from './add-agency-card.ts';
import { createConnections } from './agency-connections.ts';
import { createAgencyTable } from './agency-table.ts';
import { createBuiltInCards } from './built-in-cards.ts';
import { createConnectionCards, showLastFailure } from './connection-card.ts';
import { readConnections } from './connection-columns.ts';
import { createSavedAgencyCard } from './saved-agency-card.ts';

declare module '../../../runtime/context.ts' {
  interface WorkspaceExtensions {
    /** Leads the user to where the agency's login is entered. */
    openAgencyConnection?: (agency: string) => Promise<void>;
  }
}

const PAGE = 'agency-inclusion';

/** The page on which the user chooses agencies and connects them. */
export function initialize(context: WorkspaceContext): void {
  const { bindings, extensions } = context;
  const registry = createAgencyRegistry(context);
  extensions.registerCustomAgencyInRenderer = registry.register;
  extensions.unregisterCustomAgencyInRenderer = registry.unregister;
  if (!bindings.inspectorPopout) createPage(context);
  void registry.start();
}

function createPage(context: WorkspaceContext): void {
  const { actions, api, bindings, extensions, state } = context;
  const { agencyNames } = bindings;
  const inclusion = state.delivery.agencyInclusion;

  const table = createAgencyTable({
    agencyNames,
    inclusion,
    whenChosen: choose,
  });

  function choose(agency: string, change: Partial<AgencyInclusionFlags>): void {
    const choice = inclusion[agency];
    if (!choice) return;
    inclusion[agency] = { ...choice, ...change };
    actions.saveAgencyInclusion();
    table.sync();
    actions.renderGrid();
    actions.renderInspector();
  }

  let latestRefresh = 0;
  /** Nobody looks while the page is hidden, and asking opens the system's store of secrets. */
  const refreshConnectionTable = coalesced(async () => {
    if (page.hidden) return;
    latestRefresh += 1;
    const refresh = latestRefresh;
    const cellsOf = await readConnections(api);
    if (refresh !== latestRefresh) return;
    table.showConnections(cellsOf);
    await savedAgencies;
    for (const card of page.querySelectorAll<HTMLElement>('.agency-connections > .connection-card')) {
      const { connection, hasFailed } = cellsOf(card.dataset.agency ?? '');
      showLastFailure(card, hasFailed ? connection : '');
    }
  });

  const connections = createConnections(api, refreshConnectionTable, (agency) => {
    const choice = inclusion[agency];
    if (choice && !choice.enabled) choose(agency, { enabled: true });
  });
  const makeCard = createConnectionCards();
  const builtIn = createBuiltInCards(context, connections, makeCard);
  const addCard = createAddAgencyCard(context, makeCard, async (name, protocol) => {
    storeCustomAgency(name, protocol);
    await extensions.registerCustomAgencyInRenderer?.(name);
    await renewSavedAgencies();
  });
  let savedCards: HTMLElement[] = [];
  /** Under way, or done, from the first time that the page is opened. */
  let savedAgencies: Promise<void> | null = null;

  function renewSavedAgencies(): Promise<void> {
    savedAgencies = showSavedAgencies();
    return savedAgencies;
  }

  async function showSavedAgencies(): Promise<void> {
    try {
      const [entries] = await Promise.all([api.getCustomAgencies(), connections.loadServers()]);
      for (const card of savedCards) card.remove();
      savedCards = entries
        .filter(({ name }) => !isVideoServer(name))
        .toSorted((a, b) => a.name.localeCompare(b.name))
        .map((entry) => savedCard(entry, entries));
      addCard.before(...savedCards);
    } catch (error) {
      console.warn('Could not load custom agency cards:', error);
      savedAgencies = null;
    }
  }

  function savedCard(entry: CustomAgencyEntry, entries: readonly CustomAgencyEntry[]): HTMLElement {
    const others = entries.filter(({ name }) => name === agencyNamed(entry.name)?.videoServer?.name);
    return createSavedAgencyCard(context, {
      connections,
      makeCard,
      entries: [entry, ...others],
      async whenLoginRemoved(name) {
        await renewSavedAgencies();
        connections.changed(name);
      },
      async whenAgencyRemoved(name) {
        dropCustomAgency(name);
        await extensions.unregisterCustomAgencyInRenderer?.(name);
        await renewSavedAgencies();
        connections.changed(name);
      },
    });
  }

  const page = element(
    'section',
    { className: 'app-page', id: 'agency-inclusion-page', 'aria-label': ui('Agency settings'), hidden: true },
    element(
      'header',
      { className: 'page-head' },
      element('span', { className: 'section-caption' }, ui('DELIVERY SETTINGS')),
      element('h1', {}, ui('Agency settings')),
      element(
        'p',
        {},
        ui(
          'Choose which agencies and asset types to include in your delivery workflow. Your choices are saved on this device.',
        ),
      ),
    ),
    element(
      'section',
      { className: 'included-agencies' },
      element('header', { className: 'group-head' }, element('h2', {}, ui('Included agencies')), table.count),
      table.element,
    ),
    element(
      'section',
      { className: 'agency-connections' },
      element('h2', { className: 'section-caption' }, ui('AGENCY CONNECTIONS')),
      ...builtIn.map(({ card }) => card),
      addCard,
    ),
  );
  bindings.workspace.append(page);
  bindings.appPages[PAGE] = page;
  table.rebuild();

  function refreshConnectionStatuses(): void {
    for (const card of builtIn) void card.refresh();
    refreshConnectionTable();
  }

  extensions.refreshAgencySettingsTable = () => {
    table.rebuild();
    refreshConnectionTable();
  };
  window.addEventListener('ferlane:agency-credentials-updated', refreshConnectionTable);
  const link = document.querySelector<HTMLElement>(`.sidebar-page-link[data-page="${PAGE}"]`);
  link?.addEventListener('click', () => {
    savedAgencies ??= showSavedAgencies();
    refreshConnectionStatuses();
  });
  api.onAgencySettingsRequested(() => link?.click());
  extensions.openAgencyConnection = async (agency) => {
    link?.click();
    await savedAgencies;
    const card = [...page.querySelectorAll<HTMLElement>('.connection-card')].find(
      ({ dataset }) => dataset.agency === agency,
    );
    card?.querySelector<HTMLElement>('.card-toggle[aria-expanded="false"]')?.click();
    card?.scrollIntoView({ behavior: 'smooth', block: 'center' });
  };
}
