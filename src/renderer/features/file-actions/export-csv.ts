/*
 * Puts an export button with a menu of agencies into the page and saves the CSV files of the
 * agency that is picked. A pick leads to `exportFor`, which takes the scope from the pressed scope
 * button, loads the records of that scope, has `agencyCsvs` turn them into files and passes these
 * to the api. The status line then tells the outcome, unless the user cancelled. The Dreamstime
 * options are read afresh for each export to that agency.
 */
import type { DreamstimeOptions } from '../../../shared/agencies/dreamstime.ts';
import { agencyCsvs, csvAgencies } from '../../../shared/exports/agency-csvs.ts';
import type { AssetRecord } from '../../../shared/records/asset.ts';
import { ui } from '../../../shared/ui.ts';
import { errorText } from '../../../shared/values.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { element } from '../../runtime/elements.ts';
import { assetKey, pathKey } from '../../runtime/keys.ts';
import { selectedAssets } from '../../state/selected-assets.ts';
import { createFloatingMenu } from '../gallery/floating-menu.ts';
import type { StatusLine } from '../settings/status-line.ts';
import { type ExportScope, emptyMessage, savedMessage } from './export-messages.ts';
import { unlistedFiles } from './folder-files.ts';

const GAP = 4;

/** The menu of agencies whose CSV files can be made of the open folder, and the choice of its assets. */
export function connectCsvExport(context: WorkspaceContext, status: StatusLine): void {
  const { api, bindings, state } = context;
  const scopeButtons = [...document.querySelectorAll<HTMLElement>('[data-export-scope]')];
  for (const button of scopeButtons) {
    button.addEventListener('click', () => {
      // The `aria-pressed` attributes are the only place where the scope is kept: `chosenScope`
      // reads them back, so exactly one button may be pressed after a click.
      for (const other of scopeButtons) other.setAttribute('aria-pressed', String(other === button));
    });
  }

  function chosenScope(): ExportScope {
    const pressed = scopeButtons.find((button) => button.getAttribute('aria-pressed') === 'true');
    return (pressed?.dataset.exportScope as ExportScope | undefined) ?? 'all';
  }

  /** With their details: files that are still being read would have blank rows. */
  async function assetsIn(scope: ExportScope, agency: string): Promise<AssetRecord[]> {
    // A selection needs no look at the unread files, since it is taken from the page's own state.
    if (scope === 'selected') return bindings.loadAssetDetails(selectedAssets(state).map(assetKey));
    const unlisted = await unlistedFiles(context);
    // Files that the scan has not reached have no record to take a key from, so theirs is made
    // from the path.
    const keys = [...state.assets.items.map(assetKey), ...unlisted.map(({ path }) => pathKey(path))];
    const assets = await bindings.loadAssetDetails(keys);
    if (scope === 'all') return assets;
    // The status is asked per agency: the same asset can belong to this scope for one agency and
    // not for another.
    return assets.filter((asset) => bindings.agencyDeliveryStatus(asset, agency) === 'Uploaded');
  }

  async function exportFor(agency: string): Promise<void> {
    // Read before the first await, so that pressing another scope button during the export changes
    // neither the assets nor the message.
    const scope = chosenScope();
    const failure = ui('Could not export the metadata CSV.');
    try {
      const options = agency === 'Dreamstime' ? await dreamstimeOptions(api) : undefined;
      const assets = await assetsIn(scope, agency);
      const { files, taken } = agencyCsvs(agency, assets, options);
      if (files.length === 0) {
        status.say(emptyMessage(agency, scope), 'error');
        return;
      }
      const answer = await api.exportMetadataCSVs(files);
      if (!answer.ok && answer.canceled) return;
      if (!answer.ok) throw new Error(answer.error);
      const { zipped } = answer;
      // The message needs both counts: with 5 assets in scope and 4 taken, it can tell that 1 was
      // left out.
      const { text, hasProblems } = savedMessage({ agency, scope, zipped, inScope: assets.length, taken });
      status.say(text, hasProblems ? 'error' : undefined);
    } catch (error) {
      status.say(errorText(error) || failure, 'error');
    }
  }

  createMenu((agency) => void exportFor(agency));
}

/** What the user has chosen for Dreamstime's files. */
export async function dreamstimeOptions(api: Pick<WorkspaceContext['api'], 'getAppPreference'>) {
  try {
    // A preference that was never saved comes as null and counts as no options.
    return ((await api.getAppPreference('dreamstime.options')) ?? {}) as DreamstimeOptions;
  } catch (error) {
    throw new Error(errorText(error) || ui('Could not load Dreamstime options.'));
  }
}

function createMenu(choose: (agency: string) => void): void {
  const trigger = element(
    'button',
    {
      type: 'button',
      className: 'button header-export-button',
      'aria-haspopup': 'menu',
      'aria-expanded': 'false',
    },
    ui('Export CSV ▾'),
  );
  document.getElementById('settings-csv-action')?.append(trigger);
  const menu = createFloatingMenu({
    className: 'header-export-menu',
    trigger,
    onScroll: place,
    onClose: () => trigger.setAttribute('aria-expanded', 'false'),
  });

  function place(): void {
    const { right, bottom } = trigger.getBoundingClientRect();
    // Aligns the right edges of menu and button. The width can only be measured while the menu is
    // in the page, which is why the click handler opens it before calling `place`.
    menu.moveTo({ left: right - menu.node.offsetWidth, top: bottom + GAP });
  }

  const items = csvAgencies.map((agency) => {
    const item = element(
      'button',
      { type: 'button', className: 'menu-item', role: 'menuitem', translate: 'no', dataset: { exportAgency: agency } },
      agency,
    );
    item.addEventListener('click', (event) => {
      event.stopPropagation();
      menu.close();
      choose(agency);
    });
    return item;
  });
  trigger.addEventListener('click', ({ detail }) => {
    if (menu.isOpen()) {
      menu.close();
      return;
    }
    menu.open(items);
    place();
    trigger.setAttribute('aria-expanded', 'true');
    // A click made with the keyboard has a `detail` of 0; only then does the focus move into the
    // menu.
    if (detail === 0) items[0]?.focus();
  });
}
