/*
 * Builds a panel offering keywords for a single selected asset from two sources: a ranked list
 * fetched through the api, and words taken from the title and description as they stand in the
 * form. Outside calls and news of the keyword library run update, typing runs refreshSoon, and
 * both lead to request, which fetches, and draw, which fills the lists. Shared variables tie the
 * results to one asset and one query; raising latest makes an answer under way obsolete. A chosen
 * chip goes to add, which changes the asset and, after a pointer click, freezes the lists until
 * release.
 */
import type { AssetRecord } from '../../../../shared/records/asset.ts';
import type { EmbeddingCacheStatus, KeywordSuggestion } from '../../../../shared/records/keyword.ts';
import { normalizeKeyword } from '../../../../shared/rules/normalized-keyword.ts';
import { ui } from '../../../../shared/ui.ts';
import { errorText } from '../../../../shared/values.ts';
import type { WorkspaceContext } from '../../../runtime/context.ts';
import { element, setText } from '../../../runtime/elements.ts';
import { type AssetKey, assetKey } from '../../../runtime/keys.ts';
import { selectedAssets } from '../../../state/selected-assets.ts';
import { keywordsOf } from '../../metadata/keywords/keyword-list.ts';
import { followKeywordLibrary } from '../follow-library.ts';
import { sourceWords } from './source-words.ts';
import { createSuggestionList } from './suggestion-list.ts';

/**
 * With 50 found and 12 shown, 38 of them can turn into present keywords before the list gets
 * shorter, without another query.
 */
const ASKED = 50;
const SHOWN = 12;
const PAUSE_MS = 350;

interface SuggestionsPanel {
  node: HTMLElement;
  open(isOpen: boolean): void;
}

/** Offers keywords that go with the selected photo, and the words of its title and description. */
export function createSuggestionsPanel(context: WorkspaceContext): SuggestionsPanel {
  const { api, extensions, state } = context;
  const status = element('p', { className: 'keyword-suggestions-status', role: 'status', 'aria-live': 'polite' });
  const ranked = createSuggestionList(ui('Keyword suggestions'), add);
  const fromTexts = createSuggestionList(ui('From title & description'), add);
  const node = element(
    'div',
    { id: 'keyword-suggestions-panel', className: 'keyword-suggestions-panel', hidden: true },
    status,
    ranked.node,
    fromTexts.node,
  );

  // Stays 'idle' until followKeywordLibrary brings news; request does nothing before the phase is
  // 'ready'.
  let library: EmbeddingCacheStatus['phase'] = 'idle';
  let percent = 0;
  // The asset that the results belong to. add compares it with the selection, so a chip drawn for
  // one asset cannot change another.
  let shown: AssetKey | null = null;
  /** The best ones first; more than are shown, so that one that was added is replaced at once. */
  let results: readonly KeywordSuggestion[] = [];
  // The last query that was answered or that failed. The same query is not sent again unless it is
  // forced; null means that none has finished yet.
  let completed: string | null = null;
  /** The query under way. */
  let pending: string | null = null;
  // Number of the newest query. Raising it is how a query is given up: its answer still arrives,
  // but finds another number here and is dropped.
  let latest = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;
  /** The pointer stands where it has just added a keyword: the next click there must not meet another one. */
  let isPointed = false;
  let keeper: ResizeObserver | null = null;
  const editor = document.getElementById('keyword-editor');

  const say = (text: string) => setText(status, text);

  // Undefined both for an empty selection and for several assets.
  function onlyAsset(): AssetRecord | undefined {
    const [asset, ...others] = selectedAssets(state);
    return others.length === 0 ? asset : undefined;
  }

  // pending must be cleared here too: a dropped answer returns before it would do so, and request
  // would then refuse to start again.
  function forget(): void {
    latest += 1;
    results = [];
    completed = null;
    pending = null;
  }

  async function request(asset: AssetRecord, isForced = false): Promise<void> {
    // One query at a time: whoever wants a newer one first clears pending and raises latest, as
    // forget and refreshSoon do.
    if (node.hidden || library !== 'ready' || pending !== null) return;
    const keywords = keywordsOf(asset);
    const query = queryFor(keywords);
    if (!query) {
      forget();
      say(ui('Add a title, description, or keywords to see suggestions.'));
      draw(asset);
      return;
    }
    if (!isForced && query === completed) return;
    latest += 1;
    const number = latest;
    pending = query;
    say(ui('Comparing this asset with the local keyword library…'));
    draw(asset);
    try {
      const found = await api.getKeywordSuggestions(query, keywords, ASKED);
      // Superseded while waiting. pending is left alone, since by now it may belong to the newer
      // query.
      if (number !== latest) return;
      results = found;
      completed = query;
      say('');
    } catch (error) {
      if (number !== latest) return;
      // Not asked again with every drawing; opening the panel is another try.
      completed = query;
      say(ui`Could not find suggestions: ${errorText(error) || ui('Unknown error')}`);
    }
    pending = null;
    // The selection is read again after the wait, so that draw filters by the keywords of the
    // asset that is selected now.
    const now = onlyAsset();
    if (now) draw(now);
  }

  function draw(asset: AssetRecord): void {
    if (node.hidden) return;
    const keywords = keywordsOf(asset);
    const present = new Set(keywords.map(normalizeKeyword));
    const isPresent = (keyword: string) => present.has(normalizeKeyword(keyword));
    // The chips keep their places and those already present are only dimmed; the full drawing
    // waits for release.
    if (isPointed) {
      for (const list of [ranked, fromTexts]) list.dim(isPresent);
      return;
    }
    const offered = results.filter(({ keyword }) => !isPresent(keyword)).slice(0, SHOWN);
    // Hidden until a first query has finished. After a failure completed is set, so the list
    // appears with its empty text.
    ranked.node.hidden = library !== 'ready' || (results.length === 0 && completed === null);
    ranked.show(offered, {
      isBusy: pending !== null,
      emptyText:
        results.length > 0
          ? ui('All suggested keywords are already present.')
          : ui('No suggestions yet. Add a title, description, or keywords to this asset.'),
    });
    // These words need neither the library nor a query, so they can be offered while the ranked
    // list is still hidden.
    const text = textsOfForm().join(' ');
    const words = sourceWords(text, keywords).map((keyword) => ({ keyword }));
    fromTexts.node.hidden = false;
    fromTexts.show(words, {
      emptyText: text.trim()
        ? ui('All words from the title and description are already keywords.')
        : ui('Add a title or description to see keyword suggestions from this asset.'),
    });
  }

  function update(): void {
    if (node.hidden) return;
    const asset = onlyAsset();
    const key = asset ? assetKey(asset) : null;
    // Before release, because release draws: the results of the former asset must be gone by then.
    // Results are also dropped while the library is not ready, so that a query follows once it is.
    if (key !== shown || library !== 'ready') forget();
    if (key !== shown) release();
    shown = key;
    if (!asset) {
      ranked.node.hidden = true;
      fromTexts.node.hidden = true;
      say(ui('Select one asset for tailored suggestions.'));
      return;
    }
    const waiting = libraryText();
    if (waiting) say(waiting);
    draw(asset);
    // With results in hand a redraw is enough. Without them request is tried at each update, and
    // its comparison with completed stops a query that has already failed or found nothing.
    if (!waiting && results.length === 0) void request(asset);
  }

  /** Why there are no suggestions yet; empty when there can be. */
  function libraryText(): string {
    if (library === 'ready') return '';
    if (library === 'error') return ui('Keyword library needs attention; retry its cache build.');
    const isBuilding = library === 'loading-model' || library === 'embedding';
    return isBuilding
      ? ui`Preparing the local keyword library… ${percent}%`
      : ui('Local keyword library is not ready yet.');
  }

  function add(keywords: readonly string[], isByPointer = false): void {
    const asset = onlyAsset();
    if (!asset || assetKey(asset) !== shown) return;
    const additions = missing(keywordsOf(asset), keywords);
    const [first] = additions;
    if (first === undefined) return;
    // Set before the change, so that a drawing it causes already finds the lists frozen.
    // keepInPlace likewise has to measure the panel before the keywords above it grow.
    isPointed = isByPointer;
    keeper?.disconnect();
    keeper = isPointed ? keepInPlace(node, editor) : null;
    const notice =
      additions.length === 1
        ? ui`Added “${first}” to this asset.`
        : ui`Added ${additions.length} keywords to this asset.`;
    // Worked out from the record handed in, not from additions, so that a keyword it already has
    // is not appended twice.
    const withAdditions = (current: AssetRecord) => {
      const present = keywordsOf(current);
      return { keywords: [...present, ...missing(present, keywords)] };
    };
    void context.bindings.changeWithUndo(
      [shown],
      withAdditions,
      () => notice,
      () => say(''),
    );
    say(notice);
  }

  /** From now on the lists may be drawn anew. */
  function release(): void {
    // Runs at every key press on the page and whenever the pointer leaves, so it has to cost
    // nothing when no list is frozen.
    if (!isPointed) return;
    isPointed = false;
    keeper?.disconnect();
    const asset = onlyAsset();
    if (asset) draw(asset);
  }

  /** Words that change while they are typed are asked about once. */
  function refreshSoon(): void {
    // Each call starts the 350 ms anew: input at 0 and at 300 ms leads to one query, at 650 ms.
    clearTimeout(timer);
    timer = setTimeout(() => {
      // The query under way was made from older words, so its answer is given up and the guard in
      // request is opened. This happens even when the panel is closed, so that the next opening
      // asks again.
      latest += 1;
      pending = null;
      completed = null;
      const asset = onlyAsset();
      if (!asset || node.hidden || library !== 'ready') return;
      void request(asset, true);
    }, PAUSE_MS);
  }

  // The words from the texts follow each input at once; the ranked list waits for the pause.
  for (const id of TEXT_FIELDS) {
    document.getElementById(id)?.addEventListener('input', () => {
      const asset = onlyAsset();
      if (asset) draw(asset);
      refreshSoon();
    });
  }
  editor?.addEventListener('keydown', ({ key, isTrusted }) => {
    // A completion that was chosen keeps the suggestions as they stand.
    if (isTrusted && (key === 'Enter' || key === ',')) refreshSoon();
  });
  editor?.addEventListener('click', ({ target }) => {
    if (target instanceof Element && target.closest('.keyword button')) refreshSoon();
  });

  node.addEventListener('mouseleave', release);
  // In the capture phase, so that release runs before the handlers of the focused element, even if
  // one of them stops the event.
  document.addEventListener('keydown', release, true);

  extensions.updateKeywordSuggestions = update;
  followKeywordLibrary(api, (news) => {
    library = news?.phase ?? 'idle';
    percent = news?.percent ?? 0;
    update();
  });

  return {
    node,
    open(isOpen) {
      // Comes before update and request, which both return while the node is hidden.
      node.hidden = !isOpen;
      // Clears completed after a failure or an empty answer, which is what lets the same query be
      // tried again on opening.
      if (results.length === 0) forget();
      update();
      const asset = onlyAsset();
      // The texts may have changed while nobody looked.
      if (asset) void request(asset);
    },
  };
}

/** The keywords above may need another line: then what is below them scrolls as far as it would move. */
function keepInPlace(node: HTMLElement, editor: HTMLElement | null): ResizeObserver {
  // The position to hold, measured when the keyword is added. If a new line pushes the panel from
  // 400 to 430, the nearest parent scrolls by 30; the shift is measured again for each parent, so
  // one that cannot scroll leaves the rest to the next.
  const { top } = node.getBoundingClientRect();
  const keeper = new ResizeObserver(() => {
    for (let parent = node.parentElement; parent; parent = parent.parentElement) {
      parent.scrollTop += node.getBoundingClientRect().top - top;
    }
  });
  if (editor) keeper.observe(editor);
  return keeper;
}

/**
 * The order matters: queryFor takes the first text as the title and the second as the description.
 */
const TEXT_FIELDS = ['title-input', 'description-input'];

/** As they are being typed. */
function textsOfForm(): string[] {
  return TEXT_FIELDS.map((id) => (document.getElementById(id) as HTMLTextAreaElement | null)?.value ?? '');
}

/**
 * Empty parts are left out, and with no part at all the result is '', which request takes as
 * nothing to ask about. Texts are trimmed, so a trailing space does not make a new query.
 */
function queryFor(keywords: readonly string[]): string {
  const [title = '', description = ''] = textsOfForm().map((text) => text.trim());
  const existing = keywords.map((keyword) => keyword.trim()).filter(Boolean);
  return [
    title && `Title: ${title}`,
    description && `Description: ${description}`,
    existing.length > 0 && `Existing keywords: ${existing.join(', ')}`,
  ]
    .filter(Boolean)
    .join('\n');
}

/** Those that are not present yet, each once. */
function missing(present: readonly string[], keywords: readonly string[]): string[] {
  const known = new Set(present.map(normalizeKeyword));
  return keywords.filter((keyword) => {
    const key = normalizeKeyword(keyword);
    const isNew = key !== '' && !known.has(key);
    // Remembered as soon as it is met: with 'sea' present, 'sky', 'sky', 'sea' gives a single
    // 'sky'.
    known.add(key);
    return isNew;
  });
}
