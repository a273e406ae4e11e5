import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { DictionaryStore } from './dictionary-store.ts';

/** Where the keyword features read their data; null for what is not there. */
export interface DictionaryPaths {
  modelDirectory: string | null;
  analyticsFile: string | null;
  embeddingsSeedFile: string | null;
}

interface Places {
  store: Pick<DictionaryStore, 'filePath' | 'slotDirectory'>;
  /** The program folder, which may hold copies for development. */
  appRoot: string;
  packaged: boolean;
}

/** Installed data come first; an unpackaged run may fall back on the copies in the program folder. */
export function resolveDictionaryPaths({ store, appRoot, packaged }: Places): DictionaryPaths {
  const developmentCopy = (...path: string[]) => {
    const copy = join(appRoot, ...path);
    return !packaged && existsSync(copy) ? copy : null;
  };
  return {
    modelDirectory: store.slotDirectory('model') ?? developmentCopy('models', 'ferlane', 'all-mpnet-base-v2'),
    analyticsFile:
      store.filePath('keyword-analytics', 'analyzed-keyword.sqlite') ??
      developmentCopy('DB', 'analyzed-keyword.sqlite'),
    embeddingsSeedFile:
      store.filePath('keyword-embeddings', 'keyword-embeddings-mpnet.sqlite') ??
      developmentCopy('DB', 'keyword-embeddings-mpnet.sqlite'),
  };
}
