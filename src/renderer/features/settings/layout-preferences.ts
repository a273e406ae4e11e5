import { isLanguage, isTheme } from '../../runtime/appearance.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { type AppPages, connectAppPages } from './app-pages.ts';
import { createAppearanceCards } from './appearance-cards.ts';
import { connectSidebar } from './sidebar.ts';

interface LayoutPreferences {
  appPages: AppPages;
  returnToLibrary(): void;
  themeSelect: HTMLSelectElement;
  languageSelect: HTMLSelectElement;
}

/** One choice of the page's layout that the library database keeps. */
interface Preference {
  name: string;
  current(): unknown;
  isValid(value: unknown): boolean;
  apply(value: never): void;
  /** Tells when the user makes the choice, after the page has followed it. */
  onChoice(save: () => void): void;
}

/** The largest size that the widest gallery allows; a narrow one shows less until there is room. */
const LARGEST_THUMBNAIL_PX = 800;

/** Connects the sidebar's links, the theme, the language and the sidebar itself, and restores the layout. */
export function createLayoutPreferences(
  context: WorkspaceContext,
  shell: HTMLElement,
  workspace: HTMLElement,
): LayoutPreferences {
  const { actions, api, state } = context;
  const { allViewButtons, initialView, setThumbnailSize, thumbnailControl } = state.view;
  const pages = connectAppPages(workspace);
  const appearance = createAppearanceCards(pages.appPages.settings ?? null);
  const toggle = document.getElementById('sidebar-toggle');
  const sidebar = connectSidebar(shell, toggle);
  document.getElementById('sidebar-quit')?.addEventListener('click', () => void api.quitApp());

  let viewMode = initialView;
  // What changes the whole page comes first.
  const preferences: Preference[] = [
    {
      name: 'theme',
      current: () => appearance.themeSelect.value,
      isValid: isTheme,
      apply: appearance.applyTheme,
      onChoice: (save) => appearance.themeSelect.addEventListener('change', save),
    },
    {
      name: 'language',
      current: () => appearance.languageSelect.value,
      isValid: isLanguage,
      apply: appearance.applyLanguage,
      onChoice: (save) => appearance.languageSelect.addEventListener('change', save),
    },
    {
      name: 'thumbnailSize',
      current: () => Number(thumbnailControl?.value),
      isValid: (size) => isNumber(size) && size >= Number(thumbnailControl?.min ?? 0) && size <= LARGEST_THUMBNAIL_PX,
      apply(size: number) {
        setThumbnailSize?.(size);
        actions.renderGrid();
        localStorage.setItem('ferlane.thumbnailSize', String(size));
      },
      onChoice: (save) => thumbnailControl?.addEventListener('input', save),
    },
    {
      name: 'viewMode',
      current: () => viewMode,
      isValid: (mode) => Number.isInteger(mode) && allViewButtons[Number(mode)] !== undefined,
      apply: (mode: number) => actions.setViewMode(mode, true),
      onChoice(save) {
        for (const [mode, button] of allViewButtons.entries()) {
          button.addEventListener('click', () => {
            viewMode = mode;
            save();
          });
        }
      },
    },
    {
      name: 'sidebarCollapsed',
      current: sidebar.isCollapsed,
      isValid: (value) => typeof value === 'boolean',
      apply: sidebar.setCollapsed,
      onChoice: (save) => toggle?.addEventListener('click', save),
    },
  ];
  void restoreAll(context, preferences, saveChoices(context, preferences));
  return { ...pages, themeSelect: appearance.themeSelect, languageSelect: appearance.languageSelect };
}

/** Saves every choice that the user makes, and answers the names of those made since the page started. */
function saveChoices({ api }: WorkspaceContext, preferences: Preference[]): ReadonlySet<string> {
  const chosen = new Set<string>();
  for (const { name, current, onChoice } of preferences) {
    onChoice(() => {
      chosen.add(name);
      api
        .saveAppPreference(`ui.${name}`, current())
        .catch((error: unknown) => console.warn(`Unable to save ${name}:`, error));
    });
  }
  return chosen;
}

/** A choice that the user makes while the stored one is being read stands. */
async function restoreAll(
  { api }: WorkspaceContext,
  preferences: Preference[],
  chosen: ReadonlySet<string>,
): Promise<void> {
  for (const { name, current, isValid, apply } of preferences) {
    try {
      const value = await api.getAppPreference(`ui.${name}`);
      if (chosen.has(name)) continue;
      // A new database takes over what the page's storage kept.
      if (value === null) void api.saveAppPreference(`ui.${name}`, current()).catch(() => {});
      else if (isValid(value)) apply(value as never);
    } catch (error) {
      console.warn(`Unable to restore ${name}:`, error);
    }
  }
}

const isNumber = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value);
