import { ui } from '../../../shared/ui.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { INSIGHTS_DATABASE } from './connection-card.ts';

interface Dependencies {
  inspectorPopout: boolean;
  showStartupReportToast(message: string): void;
}

/**
 * Has the statuses of an opened folder's files compared with the companion statistics app. The library tells every
 * window what has changed.
 */
export function createFolderCheck(
  { api, state }: Pick<WorkspaceContext, 'api' | 'state'>,
  { inspectorPopout, showStartupReportToast }: Dependencies,
): (directory: string) => void {
  let hasFailed = false;

  /** Who has never had the companion app misses nothing. */
  const isInstalled = async () =>
    Boolean((await api.findInsightsDatabase()) || (await api.getAppPreference(INSIGHTS_DATABASE)));

  async function check(directory: string): Promise<void> {
    const paths = state.assets.items.filter(({ path, unavailable }) => path && !unavailable).map(({ path }) => path);
    if (!directory || paths.length === 0) return;
    // Handing over thousands of paths takes a while, and the folder has only just been drawn.
    await new Promise((resolve) => setTimeout(resolve));
    try {
      const answer = await api.reconcileInsightsFolder(directory, paths);
      if (!answer.ok) throw new Error(answer.error);
      const { checked, changed, skipped } = answer;
      if (skipped || checked === 0) return;
      showStartupReportToast(ui`Ferlane Insights check · ${checked} assets checked · ${changed} statuses changed`);
    } catch (error) {
      if (!(await isInstalled().catch(() => true))) return;
      console.warn('Ferlane Insights folder status check failed:', error);
      if (!hasFailed) showStartupReportToast(ui('Ferlane Insights status check unavailable'));
      hasFailed = true;
    }
  }

  return (directory) => {
    if (!inspectorPopout) void check(directory);
  };
}
