// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import type { WorkspaceApi } from '../../../shared/bridge/workspace.ts';
import { assetAt } from '../../../shared/records/asset.fixture.ts';
import { createRendererContext } from '../../runtime/create-context.ts';
import { createFolderCheck } from './folder-check.ts';

// The columns are the case's name, the database found at the standard place, the saved preference
// and the expected number of messages. The comparison fails in all three cases; a found or a saved
// place is what makes the app count as installed. Two folders are opened, yet the count stays at
// 1, because the message is shown once per created check.
test.each<[string, string | null, string, number]>([
  ['is not there and never was', null, '', 0],
  ['is damaged', '/data/microstock.sqlite', '', 1],
  ['was connected and is gone', null, '/elsewhere.sqlite', 1],
])('when the companion app %s, opening folders shows %s %s its message %i times', async (_, found, saved, count) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const getAppPreference = vi.fn(async () => saved);
  const reconcileInsightsFolder = vi.fn(async () => ({ ok: false, checked: 1, changed: 0, error: 'No database.' }));
  const api = { reconcileInsightsFolder, findInsightsDatabase: async () => found, getAppPreference };
  const context = createRendererContext(api as unknown as WorkspaceApi);
  context.state.assets.items = [assetAt('/p/a.jpg')];
  const showStartupReportToast = vi.fn();
  const check = createFolderCheck(context, { inspectorPopout: false, showStartupReportToast });
  for (const folder of ['/p', '/q']) {
    check(folder);
    // The check returns no promise and starts with a timer of its own. This later timer lets that
    // one and the mocked answers finish first.
    await new Promise((resolve) => setTimeout(resolve));
  }
  expect(showStartupReportToast).toHaveBeenCalledTimes(count);
});
