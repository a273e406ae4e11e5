import { dirname } from 'node:path';
import type { FolderNode } from '../../../shared/records/folder.ts';
import { itemsOf } from '../../../shared/rules/text.ts';
import { isRecord } from '../../../shared/values.ts';
import type { LibraryContext } from '../database/asset-store.ts';
import { inOneCommit } from '../database/connection.ts';
import type { FolderCollection, FolderCollectionOperations } from '../operations.ts';

interface PlacedFolder {
  path: string;
  name: string;
  parentPath: string | null;
  /** Among its siblings. */
  position: number;
}

/** The folder trees of the sidebar. */
export function createFolderCollections({ db }: LibraryContext): FolderCollectionOperations {
  const clear = db.prepare<[collection: string]>('DELETE FROM folder_collections WHERE collection = ?');
  // A folder has one parent for all collections: what stands at the top of one may lie in a folder of another.
  const saveFolder = db.prepare<PlacedFolder & { now: string }>(`
    INSERT INTO folders (path, name, parent_path, updated_at) VALUES (@path, @name, @parentPath, @now)
    ON CONFLICT DO UPDATE SET name = excluded.name, parent_path = COALESCE(excluded.parent_path, parent_path),
      updated_at = excluded.updated_at`);
  const readParent = db
    .prepare<[path: string], string | null>('SELECT parent_path FROM folders WHERE path = ?')
    .pluck();
  const link = db.prepare<[collection: string, path: string, position: number]>(
    'INSERT INTO folder_collections (collection, folder_path, position) VALUES (?, ?, ?)',
  );
  const readCollection = db.prepare<[collection: string], PlacedFolder>(`
    SELECT path, name, iif(position < 0, NULL, parent_path) AS parentPath, max(position, ~position) AS position
    FROM folder_collections JOIN folders ON path = folder_path WHERE collection = ?`);
  const saveAvailability = db.prepare<[available: number, now: string, path: string]>(
    'UPDATE folders SET available = ?, updated_at = ? WHERE path = ?',
  );

  /** Such a folder at the top gets a negative position, which keeps it out of its parent when it is read. */
  const isBesideParent = ({ path, parentPath }: PlacedFolder, placed: ReadonlyMap<string, PlacedFolder>): boolean =>
    parentPath === null && [dirname(path), readParent.get(path)].some((parent) => placed.has(parent ?? ''));

  return {
    saveFolderCollection(collection: FolderCollection, folders) {
      const now = new Date().toISOString();
      inOneCommit(db, () => {
        clear.run(collection);
        const placed = placedFolders(folders);
        for (const folder of placed.values()) {
          saveFolder.run({ ...folder, now });
          const position = isBesideParent(folder, placed) ? ~folder.position : folder.position;
          link.run(collection, folder.path, position);
        }
      });
      return true;
    },

    getFolderCollection: (collection) => folderTree(readCollection.all(collection)),

    saveFolderAvailability(results) {
      const now = new Date().toISOString();
      inOneCommit(db, () => {
        for (const result of itemsOf(results)) {
          if (isRecord(result) && typeof result.path === 'string') {
            saveAvailability.run(result.available ? 1 : 0, now, result.path);
          }
        }
      });
    },
  };
}

/** Every usable folder of the trees, parents first. A folder that occurs twice keeps its first place. */
function placedFolders(folders: readonly FolderNode[]): Map<string, PlacedFolder> {
  const placed = new Map<string, PlacedFolder>();
  const place = (siblings: unknown, parentPath: string | null) => {
    for (const [position, folder] of itemsOf(siblings).entries()) {
      if (!isRecord(folder)) continue;
      const { path, name, children } = folder;
      if (typeof path !== 'string' || typeof name !== 'string' || placed.has(path)) continue;
      placed.set(path, { path, name, parentPath, position });
      place(children, path);
    }
  };
  place(folders, null);
  return placed;
}

function folderTree(folders: readonly PlacedFolder[]): FolderNode[] {
  const inOrder = [...folders].sort((a, b) => a.position - b.position || a.path.localeCompare(b.path));
  const parents = parentsWithoutLoops(inOrder);
  const nodes = new Map(inOrder.map(({ path, name }) => [path, { path, name, children: [] as FolderNode[] }]));
  const roots: FolderNode[] = [];
  for (const [path, node] of nodes) (nodes.get(parents.get(path) ?? '')?.children ?? roots).push(node);
  return roots;
}

/**
 * The parent of each folder within its collection. Another collection may have nested the same folders the other
 * way round, so that they name each other; the first of such a loop then stands at the top.
 */
function parentsWithoutLoops(folders: readonly PlacedFolder[]): Map<string, string> {
  const paths = new Set(folders.map(({ path }) => path));
  const parents = new Map<string, string>();
  for (const { path, parentPath } of folders) {
    if (parentPath !== null && paths.has(parentPath)) parents.set(path, parentPath);
  }
  for (const { path } of folders) {
    if (isOwnAncestor(path, parents)) parents.delete(path);
  }
  return parents;
}

function isOwnAncestor(path: string, parents: ReadonlyMap<string, string>): boolean {
  const seen = new Set<string>();
  let ancestor = parents.get(path);
  while (ancestor !== undefined && ancestor !== path && !seen.has(ancestor)) {
    seen.add(ancestor);
    ancestor = parents.get(ancestor);
  }
  return ancestor === path;
}
