import type { DictionaryPaths } from '../dictionaries/dictionary-paths.ts';
import type { DictionarySync } from '../dictionaries/dictionary-sync.ts';
import type { PrepareWorkspace } from '../features/account/types.ts';

interface Dependencies {
  sync: DictionarySync;
  dictionaryPaths(): DictionaryPaths;
}

const unverified = ['bad-signature', 'invalid-manifest', 'bad-download'];

/** Between sign-in and workspace: brings the dictionaries in. Those installed earlier will do. */
export function createPrepareWorkspace({ sync, dictionaryPaths }: Dependencies): PrepareWorkspace {
  return async ({ report }) => {
    const { status, errors } = await sync.sync({ onProgress: ({ label, percent }) => report({ label, percent }) });
    const { modelDirectory, analyticsFile, embeddingsSeedFile } = dictionaryPaths();
    if (modelDirectory && analyticsFile && embeddingsSeedFile) return { ready: true };
    const code = errors[0]?.code ?? (status === 'disabled' ? 'disabled' : 'error');
    return { ready: false, error: unverified.includes(code) ? 'verify' : code };
  };
}
