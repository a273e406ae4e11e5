/*
 * Writes the open folder's name, the folders above it and a line of counts into the page, and a
 * copy of the name into the element for the collapsed sidebar. `showDirectoryTitle` builds on
 * `announceFolder`, which blanks the subtitle, and then fills in counts read from `state.assets`
 * at that moment, so it has to run again when the items change. An element that the page lacks is
 * skipped.
 */
import { ui } from '../../../shared/ui.ts';
import type { Query, WorkspaceContext } from '../../runtime/context.ts';
import { element, setText } from '../../runtime/elements.ts';
import type { FolderParts } from './dependencies.ts';
import { lastSegment, parentLine } from './folder-paths.ts';

/** The gallery's heading, and the open folder's name beside a collapsed sidebar. */
export function createFolderTitles(
  { state }: Pick<WorkspaceContext, 'state'>,
  deps: { $: Query },
): Pick<FolderParts, 'showDirectoryTitle' | 'announceFolder' | 'showTitle' | 'showNoFolder'> {
  function write(selector: string, text: string, isOwnWords = false): void {
    const place = deps.$(selector);
    if (!place) return;
    // Before the text: the page's translator follows every change of it.
    place.translate = !isOwnWords;
    setText(place, text);
  }

  function showTitle(title: string, subtitle: string): void {
    write('#folder-title', title);
    write('#folder-parent', '', true);
    write('#folder-subtitle', subtitle);
  }

  // An empty `directory` means that the text is the app's own, so it goes in as plain text. A
  // folder's name gets a span that is kept from translation and has the full path as its tooltip.
  function showCollapsed(text: string, label: string, directory: string): void {
    const place = deps.$('#collapsed-folder-name');
    if (!place) return;
    place.replaceChildren(directory ? element('span', { translate: 'no', title: directory }, text) : text);
    place.setAttribute('aria-label', label);
  }

  function announceFolder(directory: string): void {
    const name = lastSegment(directory);
    write('#folder-title', name, true);
    write('#folder-parent', parentLine(directory), true);
    write('#folder-subtitle', '');
    showCollapsed(name, ui`Current folder: ${name}`, directory);
  }

  return {
    showTitle,
    announceFolder,
    showDirectoryTitle(directory) {
      announceFolder(directory);
      const { items } = state.assets;
      // Whatever is not a video counts as an image: 5 items with 2 videos give 3 images.
      const videos = items.filter(({ isVideo }) => isVideo).length;
      write('#folder-subtitle', ui`${items.length} assets · ${items.length - videos} images · ${videos} video`);
    },
    showNoFolder() {
      showTitle(ui('Library'), ui('Choose a folder to load assets'));
      showCollapsed(ui('No folder selected'), ui('No folder selected'), '');
    },
  };
}
