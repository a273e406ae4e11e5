/*
 * Starts the page for work on a whole folder and connects its parts. The CSV import, the CSV
 * export and the rename dialog share one status line, which must therefore exist first, and the
 * view gets a callback that empties it. These parts are connected only when both the status
 * element and the view are there; showing the library comes last.
 */
import type { WorkspaceContext } from '../../runtime/context.ts';
import { connectCsvImport } from '../csv-import/import-run.ts';
import { createStatusLine } from '../settings/status-line.ts';
import { connectCsvExport } from './export-csv.ts';
import { addInsightsButtons } from './insights-buttons.ts';
import { offerPreviousUploads } from './previous-uploads.ts';
import { connectRenameDialog } from './rename-dialog.ts';
import { connectWorkspaceView } from './workspace-view.ts';

/** The page beside the library for what is done with the open folder's files as a whole. */
export function initialize(context: WorkspaceContext): void {
  const place = document.getElementById('file-action-status');
  if (!place) return;
  const status = createStatusLine(place);
  const view = connectWorkspaceView(context, () => status.say(''));
  if (!view) return;
  connectCsvImport(context, status);
  connectCsvExport(context, status);
  offerPreviousUploads(context);
  addInsightsButtons(context);
  connectRenameDialog(context, status);
  view.show('library');
}
