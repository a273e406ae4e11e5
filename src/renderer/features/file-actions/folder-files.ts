import type { AssetRecord } from '../../../shared/records/asset.ts';
import type { FolderMediaFile } from '../../../shared/records/folder.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { isDirectlyIn } from '../folders/folder-paths.ts';

type Context = Pick<WorkspaceContext, 'api' | 'bindings' | 'state'>;

/** What is known of a file of the open folder: its record, or its name alone. */
export type FolderFile = AssetRecord | FolderMediaFile;

/**
 * The files that lie in the open folder itself and can be reached. While its disk is away, the page lists what the
 * library knows of all folders below it.
 */
export async function availableFiles(context: Context): Promise<FolderFile[]> {
  const { bindings, state } = context;
  const directory = bindings.folderInView();
  if (directory === null) return [];
  const listed = state.assets.items.filter(({ path, unavailable }) => !unavailable && isDirectlyIn(path, directory));
  return [...listed, ...(await unlistedFiles(context))];
}

/** Reading a large folder for the first time takes minutes: these are the files that it has not come to yet. */
export async function unlistedFiles({ api, bindings, state }: Context): Promise<FolderMediaFile[]> {
  const directory = bindings.folderInView();
  if (state.scan.scanComplete || directory === null) return [];
  const answer = await api.getFolderMediaFiles(directory);
  if (!answer.ok) return [];
  const listed = new Set(state.assets.items.map(({ path }) => path));
  return answer.assets.filter(({ path }) => !listed.has(path));
}
