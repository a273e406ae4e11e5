import type { DictionaryPaths } from '../dictionaries/dictionary-paths.ts';
import type { DictionarySync } from '../dictionaries/dictionary-sync.ts';
import type { PrepareWorkspace } from '../features/account/types.ts';

interface Dependencies {
  sync: DictionarySync;
  dictionaryPaths(): DictionaryPaths;
  /** Takes over what was installed; the workspace does not wait for it. */
  refreshSuggestionServices(options: { resetEmbeddingCache: boolean }): unknown;
}

const unverified = ['bad-signature', 'invalid-manifest', 'bad-download'];

/** Between sign-in and workspace: brings the dictionaries in. Those installed earlier will do. */
export function createPrepareWorkspace({
  sync,
  dictionaryPaths,
  refreshSuggestionServices,
}: Dependencies): PrepareWorkspace {
  return async ({ report }) => {
    const { status, changed, errors } = await sync.sync({
      onProgress: ({ label, percent }) => report({ label, percent }),
    });
    if (changed.length > 0) {
      refreshSuggestionServices({ resetEmbeddingCache: changed.includes('keyword-embeddings') });
    }
    const { modelDirectory, analyticsFile, embeddingsSeedFile } = dictionaryPaths();
    if (modelDirectory && analyticsFile && embeddingsSeedFile) return { ready: true };
    const code = errors[0]?.code ?? (status === 'disabled' ? 'disabled' : 'error');
    return { ready: false, error: unverified.includes(code) ? 'verify' : code };
  };
}
