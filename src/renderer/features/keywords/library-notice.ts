/*
 * Adds a hidden notice to the app shell and redraws it through `show`, which is handed to the
 * library's follower and also receives the answer of a rebuild started with Retry. Building shows
 * the text and the bar, failure the text and the button.
 */
import type { EmbeddingCacheStatus } from '../../../shared/records/keyword.ts';
import { ui } from '../../../shared/ui.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { element, setText } from '../../runtime/elements.ts';
import { followKeywordLibrary } from './follow-library.ts';

/** Shows how far the local keyword library is while it is being built, and offers another try when that failed. */
export function initialize({ api }: Pick<WorkspaceContext, 'api'>): void {
  const text = element('span');
  const bar = element('progress', { max: 100, 'aria-hidden': 'true' });
  const retry = element('button', { type: 'button', className: 'button', onclick: () => void build() }, ui('Retry'));
  const className = 'save-progress keyword-cache-status';
  const notice = element('div', { className, role: 'status', 'aria-live': 'polite', hidden: true }, text, retry, bar);
  document.querySelector('.app-shell')?.append(notice);

  function show(status: EmbeddingCacheStatus | null): void {
    const phase = status?.phase ?? 'idle';
    const hasFailed = phase === 'error';
    const isRunning = phase === 'loading-model' || phase === 'embedding';
    // Idle, ready and a missing status all hide the notice; its last text then stays unseen until
    // the next visible phase.
    notice.hidden = !hasFailed && !isRunning;
    if (!status || notice.hidden) return;
    setText(text, hasFailed ? failureText(status) : progressText(status));
    retry.hidden = !hasFailed;
    bar.hidden = hasFailed;
    bar.value = status.percent;
  }

  async function build(): Promise<void> {
    // Disabled until the request settles, so that a second click cannot start another rebuild. A
    // rejected request is swallowed: the notice stays as it was and the button works again.
    retry.disabled = true;
    await api.rebuildKeywordEmbeddingCache().then(show, () => {});
    retry.disabled = false;
  }

  followKeywordLibrary(api, show);
}

/**
 * An empty error text counts as none and gives way to “build failed”.
 */
function failureText({ error }: EmbeddingCacheStatus): string {
  return ui`Keyword suggestion cache needs attention: ${error || ui('build failed')}`;
}

function progressText({ phase, completed, total, percent }: EmbeddingCacheStatus): string {
  // A page without a language falls back to the default locale. In English, 1200 of 5000 at 24
  // percent reads “1,200 / 5,000 (24%)”.
  const { format } = new Intl.NumberFormat(document.documentElement.lang || undefined);
  const progress = `${format(completed)} / ${format(total)} (${percent}%)`;
  return phase === 'loading-model'
    ? ui`Loading local language model · ${progress}`
    : ui`Building local keyword cache · ${progress}`;
}
