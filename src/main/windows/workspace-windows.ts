import { basename, join } from 'node:path';
import type { Desktop, DesktopWindow, Rectangle, WindowOptions } from '../../desktop/types.ts';
import type { AssetRecord } from '../../shared/records/asset.ts';
import type { InspectorSelection } from '../../shared/records/window.ts';
import type { Caller, WorkspaceGroup } from '../ipc/caller.ts';
import type { PageMessages } from '../ipc/page-messages.ts';
import { inspectorBounds } from './inspector-bounds.ts';
import { guardWindow, restrictPermissions } from './window-guard.ts';

interface Dependencies extends Pick<Desktop, 'windows' | 'screen' | 'opener' | 'session'> {
  messages: PageMessages;
  appRoot: string;
  /** Uploads under way end, and wait for their next turn. */
  interruptUploads(): void;
  /** Where the file is by now that the caller's page names by this path. */
  now(caller: Caller, path: string): string;
}

/** Nobody writes on while so many are selected, and looking for each takes its time. */
const PLACES_AT_ONCE = 1000;

/** The workspace window, the detached inspector (the same page), and what the two tell each other. */
export function createWindows(dependencies: Dependencies): {
  /** The page's file, which only these windows may load. */
  page: string;
  createWindow(): void;
  handlers: WorkspaceGroup<'windows'>;
} {
  const { windows, messages, appRoot, session } = dependencies;
  const page = join(appRoot, 'src/renderer/index.html');
  let main: DesktopWindow | null = null;
  let inspector: DesktopWindow | null = null;
  /** What the workspace has selected last: an inspector whose page still loads has not heard of it. */
  let latestSelection: InspectorSelection | null = null;
  let isRestricted = false;

  const open = (options: Pick<WindowOptions, 'width' | 'height' | 'title'> & Partial<WindowOptions>) => {
    const window = windows.create({
      icon: join(appRoot, 'Icons/ferlane.png'),
      backgroundColor: '#111518',
      preload: join(appRoot, 'src/renderer/preload-workspace.js'),
      ...options,
    });
    guardWindow(window, { opener: dependencies.opener, page });
    return window;
  };

  const createWindow = () => {
    const window = open({
      width: 1500,
      height: 930,
      minWidth: 1120,
      minHeight: 720,
      title: 'Ferlane',
      fullScreen: true,
    });
    if (!isRestricted) restrictPermissions(session);
    isRestricted = true;
    main = window;
    // A reloaded workspace shows its own inspector again, and knows of no other.
    void load(window, page).then(() => window.on('loaded', () => inspector?.close()));
    window.on('closed', () => {
      if (main === window) main = null;
      // Without a gallery it could show no other photo, and would keep the program from ending.
      inspector?.close();
      if (process.platform !== 'darwin') closeHiddenWorkers();
    });
  };

  /** A hidden portal window would keep the program running unseen. */
  const closeHiddenWorkers = () => {
    const workers = windows.all().filter(isHiddenWorker);
    // First: an upload would take the closing for the user's, who would have to start it again.
    if (workers.length > 0) dependencies.interruptUploads();
    for (const worker of workers) worker.destroy();
  };

  const openInspector = (selection: InspectorSelection, bounds: Rectangle) => {
    const window = open({ ...bounds, minWidth: 420, minHeight: 520, title: 'Ferlane — Inspector', show: false });
    inspector = window;
    // Again after each reload.
    window.on('loaded', () => messages.to(window, 'onInspectorSelection', latestSelection ?? selection));
    window.on('closed', () => {
      if (inspector === window) inspector = null;
      messages.to(main, 'onInspectorClosed');
    });
    void load(window, page, {
      inspector: '1',
      asset: selection.sourcePath,
      directory: selection.directory,
      selection: JSON.stringify(selection.selectedPaths),
    });
  };

  /**
   * The other window may have heard of a new name that this one did not know yet: the former one would be another asset
   * to it, and what is being typed would be cut in two.
   */
  const withPlacesNow = (caller: Caller, selection: InspectorSelection): InspectorSelection => {
    const { sourcePath, selectedPaths, selectedAssets } = selection;
    if (!sourcePath || !Array.isArray(selectedPaths) || selectedPaths.length > PLACES_AT_ONCE) return selection;
    const now = (path: string) => dependencies.now(caller, path);
    return {
      ...selection,
      sourcePath: now(sourcePath),
      selectedPaths: selectedPaths.map(now),
      ...(selectedAssets && { selectedAssets: selectedAssets.map((asset) => movedTo(asset, now(asset.path))) }),
    };
  };

  const handlers: WorkspaceGroup<'windows'> = {
    openDetachedInspector: async (_caller, sourcePath, directory, selectedPaths, selectedAssets) => {
      const selection = {
        sourcePath: sourcePath || '',
        directory: directory || '',
        selectedPaths: texts(selectedPaths),
        selectedAssets: snapshots(selectedAssets),
      };
      latestSelection = selection;
      // Asked for in any case: a second call meanwhile must not open a second inspector.
      const bounds = inspectorBounds(await dependencies.screen.displays());
      if (!inspector) openInspector(selection, bounds);
      else {
        inspector.focus();
        if (selection.sourcePath) messages.to(inspector, 'onInspectorSelection', selection);
      }
      return true;
    },
    markInspectorReady: ({ window }) => {
      if (window === inspector) window.show();
    },
    notifyAssetSelection: (caller, sent) => {
      const { window } = caller;
      const selection = withPlacesNow(caller, sent);
      if (window === main) latestSelection = selection;
      messages.to(window === main ? inspector : main, 'onInspectorSelection', selection);
    },
    requestGalleryNavigation: (_caller, key) => messages.to(main, 'onGalleryNavigation', key),
    requestAgencySettings: () => {
      main?.focus();
      messages.to(main, 'onAgencySettingsRequested');
    },
    requestInspectorClose: ({ window }) => {
      if (window === inspector) window.close();
    },
  };
  return { page, createWindow, handlers };
}

const load = (window: DesktopWindow, page: string, query?: Record<string, string>): Promise<void> =>
  window.loadPage(page, query).catch((error) => console.warn('Unable to load the workspace page:', error.message));

function movedTo(asset: AssetRecord, path: string): AssetRecord {
  if (path === asset.path) return asset;
  const name = basename(path);
  return { ...asset, path, id: path, name, url: asset.url.replace(/[^/]*$/, encodeURIComponent(name)) };
}

const isHiddenWorker = (window: DesktopWindow) => window.isFerlaneWorker && !window.isVisible();
const texts = (list: unknown): string[] =>
  Array.isArray(list) ? list.filter((entry): entry is string => typeof entry === 'string') : [];
const snapshots = (list: unknown): AssetRecord[] =>
  Array.isArray(list) ? list.filter((entry): entry is AssetRecord => typeof entry?.path === 'string') : [];
