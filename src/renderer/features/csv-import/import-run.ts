/*
 * Runs an import from the chosen file to the closing message. The file is decoded, parsed and
 * matched to the open folder before the user is asked, and metadata is changed only after a yes.
 * Any step may throw, and the listener turns that into the status line's error, so the steps need
 * no handling of their own. All changes go through one changeWithUndo call.
 */
import type { AssetRecord } from '../../../shared/records/asset.ts';
import { ui } from '../../../shared/ui.ts';
import { errorText } from '../../../shared/values.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { pathKey } from '../../runtime/keys.ts';
import { activeAsset } from '../../state/selected-assets.ts';
import { availableFiles } from '../file-actions/folder-files.ts';
import type { StatusLine } from '../settings/status-line.ts';
import { applyRecord } from './apply-record.ts';
import { normalizeConfig, PREFERENCE_KEY } from './config.ts';
import { type CsvImportRecord, matchRecords, resolveRecords } from './csv-records.ts';
import { confirmCsvImport } from './import-preview.ts';
import { decodeCsvBytes, parseCsv } from './parse-csv.ts';

/** Brings the words of a CSV file to the files of the open folder, once the user has seen whose they are. */
export function connectCsvImport(context: WorkspaceContext, status: StatusLine): void {
  const { actions, api, bindings, state } = context;
  const input = document.getElementById('import-csv-input');
  if (!(input instanceof HTMLInputElement)) return;
  document.getElementById('import-csv-button')?.addEventListener('click', () => input.click());

  input.addEventListener('change', async () => {
    // Taken out before the value is cleared, since clearing also empties the input's file list.
    const [file] = input.files ?? [];
    // The same file can be chosen again.
    input.value = '';
    if (!file) return;
    status.clearError();
    try {
      // The await is needed: without it a rejected import would escape the catch.
      await importFile(file);
    } catch (error) {
      status.say(errorText(error) || ui('Could not import this CSV.'), 'error');
    }
  });

  async function importFile(file: File): Promise<void> {
    // Checked before the file is read, as there would be nothing to match its rows to.
    if (bindings.folderInView() === null) throw new Error(ui('Open a folder in the library before importing a CSV.'));
    const config = normalizeConfig(await api.getAppPreference(PREFERENCE_KEY));
    const { rows } = parseCsv(decodeCsvBytes(await file.arrayBuffer(), config.encoding), config.delimiter);
    const { records, mapping } = resolveRecords(rows, config);
    const files = await availableFiles(context);
    // A file without a name is matched by its path; matchKey cuts the folders off either way.
    const { matches, unmatched } = matchRecords(records, files, config, ({ name, path }) => name || path);
    // Stops here so that the user is not asked to confirm an import of nothing.
    if (matches.length === 0) throw new Error(ui('No CSV filenames matched files in the current folder.'));
    // A no ends the import silently, with nothing changed.
    if (!(await confirmCsvImport(context, { config, mapping, matches, unmatched }))) return;

    // Several rows can name one file. They are gathered by its path, in the order of the rows.
    const recordsOf = new Map<string, CsvImportRecord[]>();
    for (const { asset, record } of matches) {
      recordsOf.set(asset.path, [...(recordsOf.get(asset.path) ?? []), record]);
    }
    const withRecords = (asset: AssetRecord, key: string) =>
      (recordsOf.get(key) ?? []).reduce(
        (words, { values }) => applyRecord(words, values, config),
        asset.metadata ?? {},
      );
    const changed = await bindings.changeWithUndo([...recordsOf.keys()].map(pathKey), withRecords, ({ keys }) =>
      keys.length === 1 ? ui('The CSV has changed 1 file.') : ui`The CSV has changed ${keys.length} files.`,
    );
    // Which files could not be saved is known only when this resolves, so the grid and the message
    // wait for it.
    const failed = await changed.failed;
    const failures = matches.filter(({ asset }) => failed.has(pathKey(asset.path))).length;
    actions.renderGrid();
    // The inspector is drawn again only if there is an active file for it to show.
    if (activeAsset(state)) actions.renderInspector();
    // Rows without a file are counted but do not make the result an error; only failed saves do.
    status.say(summary(matches.length - failures, failures, unmatched.length), failures > 0 ? 'error' : undefined);
  }
}

/**
 * The part about failures appears only if there are any: 4, 1 and 2 give “4 updated · 1 could not
 * be saved · 2 unmatched”.
 */
function summary(updated: number, failed: number, unmatched: number): string {
  return failed > 0
    ? ui`CSV import complete · ${updated} updated · ${failed} could not be saved · ${unmatched} unmatched`
    : ui`CSV import complete · ${updated} updated · ${unmatched} unmatched`;
}
