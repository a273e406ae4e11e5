import type { DictionaryPaths } from '../dictionaries/dictionary-paths.ts';
import type { DictionaryProgress, DictionarySync, DictionarySyncResult } from '../dictionaries/dictionary-sync.ts';
import type { PrepareWorkspace } from '../features/account/types.ts';

interface Dependencies {
  sync: DictionarySync;
  dictionaryPaths(): DictionaryPaths;
  /** Takes over what was installed; the workspace does not wait for it. */
  refreshSuggestionServices(options: { resetEmbeddingCache: boolean }): unknown;
}

const unverified = ['bad-signature', 'invalid-manifest', 'bad-download'];

/**
 * Between sign-in and workspace: brings the dictionaries in. With those installed earlier the work begins at once, and
 * new ones are taken over when they have come.
 */
export function createPrepareWorkspace(dependencies: Dependencies): PrepareWorkspace {
  const { sync, dictionaryPaths, refreshSuggestionServices } = dependencies;
  let running: Promise<DictionarySyncResult> | null = null;
  let onProgress = (_: DictionaryProgress) => {};

  const isComplete = () => {
    const { modelDirectory, analyticsFile, embeddingsSeedFile } = dictionaryPaths();
    return Boolean(modelDirectory && analyticsFile && embeddingsSeedFile);
  };
  const bringIn = async () => {
    const result = await sync.sync({ onProgress: (progress) => onProgress(progress) });
    if (result.changed.length > 0) {
      refreshSuggestionServices({ resetEmbeddingCache: result.changed.includes('keyword-embeddings') });
    }
    return result;
  };

  return async ({ report }) => {
    onProgress = ({ label, percent }) => report({ label, percent });
    running ??= bringIn().finally(() => {
      running = null;
    });
    const syncing = running;
    if (!isComplete()) await syncing;
    onProgress = () => {};
    if (isComplete()) return { ready: true };
    const { status, errors } = await syncing;
    const code = errors[0]?.code ?? (status === 'disabled' ? 'disabled' : 'error');
    return { ready: false, error: unverified.includes(code) ? 'verify' : code };
  };
}
