/*
 * Subscribes to progress before it asks for the present status, so that no change in between is
 * missed.
 */
import type { WorkspaceApi } from '../../../shared/bridge/workspace.ts';
import type { EmbeddingCacheStatus } from '../../../shared/records/keyword.ts';

/** Tells how far the local keyword library is, now and whenever that changes. */
export function followKeywordLibrary(
  api: Pick<WorkspaceApi, 'getKeywordEmbeddingCacheStatus' | 'onKeywordEmbeddingCacheProgress'>,
  show: (status: EmbeddingCacheStatus | null) => void,
): void {
  let hasNews = false;
  api.onKeywordEmbeddingCacheProgress((status) => {
    hasNews = true;
    show(status);
  });
  const showFirst = (status: EmbeddingCacheStatus | null) => {
    // An answer that arrives after the first progress report may be older than it, so it is
    // dropped, as is a failure.
    if (!hasNews) show(status);
  };
  api.getKeywordEmbeddingCacheStatus().then(showFirst, () => showFirst(null));
}
