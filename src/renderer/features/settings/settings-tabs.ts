import { ui } from '../../../shared/ui.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { element, setText } from '../../runtime/elements.ts';
import { createMediaRequirements } from '../agencies/requirements/media-requirements.ts';
import { createBugReportForm } from './bug-report-form.ts';
import { createCredits } from './credits.ts';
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

/** Fills the settings page with nine tabs. */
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

  panels.requirements.append(...createMediaRequirements());
  const version = element('span', { id: 'app-version' }, '…');
  panels.credits.append(versionCard(version), ...createCredits());
  // Cards that earlier features have put on the page.
  panels.ai.append(...page.querySelectorAll('.ai-settings-section, .ai-generation-history-card'));
  panels.preferences.append(...page.querySelectorAll(':scope > :not(.page-head)'));

  // Tables need the room.
  for (const panel of [panels['csv-import'], panels.requirements]) panel.classList.add('wide');
  page.append(node, ...Object.values(panels));
  show('preferences');
  void showVersion(context, version);
}

const versionCard = (version: HTMLElement): HTMLElement =>
  element(
    'section',
    { className: 'setting-card' },
    element('h2', {}, ui('App version')),
    element('p', { translate: 'no' }, 'Ferlane ', version),
  );

async function showVersion({ api }: WorkspaceContext, place: HTMLElement): Promise<void> {
  const version = await api.getAppVersion().catch(() => '');
  if (/^\d+\.\d+\.\d+/.test(version)) setText(place, `v${version}`);
}
