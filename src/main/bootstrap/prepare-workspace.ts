import type { DictionaryPaths } from '../dictionaries/dictionary-paths.ts';
import type { DictionaryProgress, DictionarySync, DictionarySyncResult } from '../dictionaries/dictionary-sync.ts';
import { PATIENCE_MS } from '../features/account/account-service.ts';
import type { PrepareWorkspace } from '../features/account/types.ts';

interface Dependencies {
  sync: DictionarySync;
  dictionaryPaths(): DictionaryPaths;
  /** Takes over what was installed; the workspace does not wait for it. */
  refreshSuggestionServices(options: { resetEmbeddingCache: boolean }): unknown;
}

const unverified = ['bad-signature', 'invalid-manifest', 'bad-download'];

/**
 * Between sign-in and workspace: brings the dictionaries in. Those installed earlier will do: with them the work
 * begins as soon as the server keeps silent, and what it still sends is taken over when it has come.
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
    let goOn = () => {};
    const silence = new Promise<void>((resolve) => {
      goOn = resolve;
    });
    const patience = setTimeout(goOn, PATIENCE_MS);
    onProgress = ({ label, percent }) => {
      patience.refresh();
      report({ label, percent });
    };
    running ??= bringIn().finally(() => {
      running = null;
    });
    const syncing = running;
    await (isComplete() ? Promise.race([syncing, silence]) : syncing);
    clearTimeout(patience);
    onProgress = () => {};
    if (isComplete()) return { ready: true };
    const { status, errors } = await syncing;
    const code = errors[0]?.code ?? (status === 'disabled' ? 'disabled' : 'error');
    return { ready: false, error: unverified.includes(code) ? 'verify' : code };
  };
}
