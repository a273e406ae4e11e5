import { ui } from '../../../shared/ui.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { setText } from '../../runtime/elements.ts';
import { createBugReportForm } from './bug-report-form.ts';
import { createDreamstimeCard } from './dreamstime-card.ts';
import { createShortcutEditor } from './shortcut-editor.ts';
import { createTabList } from './tab-list.ts';
import { createVideoSoundCard } from './video-sound-card.ts';

/** Each has a panel with the id "settings-panel-" and its name, into which later features put their cards. */
const tabs = {
  account: ui('Account'),
  preferences: ui('App preferences'),
  keywords: ui('Metadata'),
  ai: ui('AI settings'),
  shortcuts: ui('Key shortcuts'),
  'csv-import': ui('CSV import'),
  requirements: ui('Media requirements'),
  'bug-report': ui('Report a bug'),
  credits: ui('Credits'),
};

/** Moves what stands on the settings page and on the pages of reference into nine tabs, and adds cards of its own. */
export function initialize(context: WorkspaceContext): void {
  const page = document.getElementById('settings-page');
  if (!page) return;
  const bugReport = createBugReportForm(context);
  const { node, panels, show } = createTabList({
    label: ui('Settings sections'),
    id: 'settings',
    tabs,
    onShow(name) {
      if (name === 'bug-report') void bugReport.refreshLogs();
      if (name === 'ai') context.extensions.prepareAiGenerationHistory?.();
    },
  });

  panels.shortcuts.append(...createShortcutEditor(context));
  panels.keywords.append(createVideoSoundCard(context), createDreamstimeCard(context));
  panels['bug-report'].append(...bugReport.nodes);

  panels.preferences.append(...contentOf(page));
  panels.ai.append(...panels.preferences.querySelectorAll('.ai-settings-section, .ai-generation-history-card'));
  panels.credits.append(...panels.preferences.querySelectorAll('.app-version-card'));
  panels.requirements.append(...contentOf(document.getElementById('media-requirements-page')));
  panels.credits.append(...contentOf(document.getElementById('credits-page')));

  // Tables need the room.
  for (const panel of [panels['csv-import'], panels.requirements]) panel.classList.add('wide');
  page.append(node, ...Object.values(panels));
  show('preferences');
  void showVersion(context);
}

/** What stands below a page's heading. */
function contentOf(page: HTMLElement | null): Element[] {
  return [...(page?.children ?? [])].filter((child) => !child.matches('.page-head'));
}

async function showVersion({ api }: WorkspaceContext): Promise<void> {
  const place = document.getElementById('app-version');
  const version = await api.getAppVersion().catch(() => '');
  if (place && /^\d+\.\d+\.\d+/.test(version)) setText(place, `v${version}`);
}
