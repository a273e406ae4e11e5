/*
 * Turns a list of keywords into stored vectors and ranks them by their nearness to a text. A build
 * first clears out vectors that no longer fit, then embeds what is missing in batches and saves
 * each batch, so that a later build can go on from there. Its progress lives in memory while it
 * runs; otherwise the status is worked out from the store. Suggesting needs a finished build: it
 * embeds the text with the same model, scores the stored vectors and passes the ranking through
 * two steps that vary and balance it.
 */
import { createHash } from 'node:crypto';
import type { EmbeddingCacheStatus, RankedKeyword } from '../../../shared/records/keyword.ts';
import { normalizeKeyword } from '../../../shared/rules/normalized-keyword.ts';
import { itemsOf, trimmedText } from '../../../shared/rules/text.ts';
import { ui } from '../../../shared/ui.ts';
import { errorText } from '../../../shared/values.ts';
import { boundedCount } from '../../platform/bounded-count.ts';
import { isSameModel, isSameSource, openEmbeddingStore } from './embedding-store.ts';
import { dotProduct, type Embeddings, loadSentenceModel, type SentenceModel } from './sentence-model.ts';
import { balanceSuggestionWordCounts, diversifyRankedCandidates } from './suggestion-ranking.ts';

export interface EmbeddingCacheOptions {
  databasePath: string;
  modelPath: string;
  keywords: readonly string[];
  seedPath?: string | null;
  /** Keywords for each run of the model, 48 at most. */
  batchSize?: number;
  /** In tokens; longer texts are cut. */
  maxLength?: number;
  modelId?: string;
  modelRevision?: string;
  dimensions?: number;
  loadModel?: typeof loadSentenceModel;
}

export interface KeywordEmbeddingCache {
  getStatus(): EmbeddingCacheStatus;
  /** Makes what is missing, a stretch for each step that is asked for; whoever asks no more leaves the rest for later. */
  build(): AsyncGenerator<EmbeddingCacheStatus, void>;
  /** The keywords nearest to a text, best first. Fails until everything is built. */
  suggest(text: unknown, excluded?: unknown, limit?: unknown): Promise<RankedKeyword[]>;
  close(): void;
}

const LARGEST_BATCH = 48;
/** Batches between two reports. */
const REPORTED = 4;

const { compare } = new Intl.Collator();

/** Keeps a vector for each keyword, by which those that go with a text are found. */
export function createKeywordEmbeddingCache(options: EmbeddingCacheOptions): KeywordEmbeddingCache {
  const {
    databasePath,
    modelPath,
    seedPath = null,
    maxLength,
    modelId = 'ferlane/all-mpnet-base-v2',
    modelRevision = 'e086c5e0b3a57b0ce46dd6d9c0662948860b35f3',
    dimensions = 768,
    loadModel = loadSentenceModel,
  } = options;
  if (options.keywords.length === 0) throw new Error('No keyword candidates were supplied for embedding.');
  const batchSize = boundedCount(options.batchSize, LARGEST_BATCH, LARGEST_BATCH);
  // Sorted and without doubles, so that the same keywords in another order give the same hash and
  // go through the batches alike.
  const keywords = [...new Set(options.keywords.map(normalizeKeyword))].filter(Boolean).sort();
  const total = keywords.length;
  const source = { model_id: modelId, model_revision: modelRevision, source_hash: sourceHash(keywords, maxLength) };
  const store = openEmbeddingStore({ file: databasePath, seed: seedPath, source, total, dimensions });

  /** Set while a build runs: the file knows less then. */
  let running: EmbeddingCacheStatus | null = null;
  let model: Promise<SentenceModel> | null = null;
  const getModel = () => {
    // Callers share one loading of the model. A failed one is forgotten, so that the next call
    // tries again instead of getting the old error.
    model ??= loadModel(modelPath, maxLength).catch((error) => {
      model = null;
      throw error;
    });
    return model;
  };

  const statusOf = (phase: EmbeddingCacheStatus['phase'], completed: number, error?: string): EmbeddingCacheStatus => ({
    phase,
    completed,
    total,
    percent: total === 0 ? 100 : Math.floor((completed / total) * 100),
    model: modelId,
    ...(error !== undefined && { error }),
  });
  const report = (phase: EmbeddingCacheStatus['phase'], completed: number) => {
    running = statusOf(phase, completed);
    return running;
  };

  const getStatus = (): EmbeddingCacheStatus => {
    if (running) return running;
    const info = store.info();
    // Vectors from another source may still lie in the file, but they count as nothing until a
    // build has sorted them out.
    if (!isSameSource(info, source)) return statusOf('idle', 0);
    const completed = store.count();
    // The mark alone is not enough: the vectors are counted too, as the table can have been
    // emptied since.
    if (info?.status === 'ready' && completed === total) return statusOf('ready', completed);
    // A build that was left halfway has the status building in the file; with no build running it
    // shows as idle, with its count.
    if (info?.status !== 'error') return statusOf('idle', completed);
    return statusOf('error', completed, ui('The previous build stopped. Retry to continue.'));
  };

  /** The number of vectors that can stay. */
  const prepare = (): number => {
    store.keepOnly(new Set(isSameModel(store.info(), source) ? keywords : []));
    const completed = store.count();
    // This also writes the present source, so that a build stopped from here on is known as one of
    // this list.
    store.setInfo('building', completed);
    return completed;
  };

  async function* embedMissing(from: number, onProgress: (completed: number) => void) {
    let completed = from;
    const present = new Set(store.keywords());
    for (let start = 0, batch = 0; start < total; start += batchSize, batch++) {
      // Batches are cut from the whole list and not from what is missing, so one may hold few new
      // keywords or none and still counts towards the next report.
      const missing = keywords.slice(start, start + batchSize).filter((keyword) => !present.has(keyword));
      if (missing.length > 0) {
        const embed = await getModel();
        const { vectors } = checked(await embed(missing), [missing.length, dimensions], 'dimensions');
        completed += missing.length;
        store.save(
          missing.map((keyword, index) => [keyword, vectors[index] as Float32Array]),
          completed,
        );
        // Told before the yield, so that after a failure in a later batch the error is stored with
        // the right count.
        onProgress(completed);
      }
      if (batch % REPORTED === 0 || start + batchSize >= total) yield report('embedding', completed);
    }
  }

  async function* build(): AsyncGenerator<EmbeddingCacheStatus, void> {
    const found = getStatus();
    if (found.phase === 'ready') {
      yield found;
      return;
    }
    let completed = prepare();
    try {
      // A caller who ends the loop at a yield skips both the end of the try and the catch: only
      // the finally runs, and the file stays at building. One who merely stops asking leaves the
      // build counted as running.
      yield report('loading-model', completed);
      await getModel();
      yield report('embedding', completed);
      yield* embedMissing(completed, (now) => {
        completed = now;
      });
      // Counted in the file once more, because ready is what lets suggest go ahead.
      const stored = store.count();
      if (stored !== total) throw new Error(ui`Embedding cache is incomplete (${stored}/${total}).`);
      store.setInfo('ready', stored);
      running = null;
      yield statusOf('ready', stored);
    } catch (error) {
      running = null;
      store.setInfo('error', completed);
      // The caller gets the status with the message first; the error itself is thrown when the
      // next step is asked for.
      yield statusOf('error', completed, errorText(error));
      throw error;
    } finally {
      running = null;
    }
  }

  const suggest: KeywordEmbeddingCache['suggest'] = async (text, excluded, limit) => {
    if (getStatus().phase !== 'ready') {
      throw new Error(ui('Keyword suggestions are not ready until the local library cache is built.'));
    }
    // NFKC can bring in spaces of its own, hence the second trimming.
    const query = trimmedText(trimmedText(text).normalize('NFKC'));
    if (!query) return [];
    const embed = await getModel();
    const [wanted] = checked(await embed([query]), [1, dimensions], 'query dimensions').vectors;
    const most = boundedCount(limit, 12, 50);
    const left = new Set(itemsOf(excluded).map(normalizeKeyword));
    const ranked: RankedKeyword[] = [];
    for (const [keyword, vector] of store.vectors()) {
      if (!left.has(keyword)) ranked.push({ keyword, score: dotProduct(wanted as Float32Array, vector) });
    }
    // Equal scores go by the alphabet, so the order does not hang on that of the rows.
    ranked.sort((a, b) => b.score - a.score || compare(a.keyword, b.keyword));
    // The ranking holds only keywords and scores; a vector needed for varying the list is read
    // again from the store.
    const vectorOf = ({ keyword }: RankedKeyword) => store.vectorOf(keyword);
    return balanceSuggestionWordCounts(diversifyRankedCandidates(ranked, most, undefined, vectorOf), most);
  };

  return { getStatus, build, suggest, close: store.close };
}

function checked(answer: Embeddings, shape: readonly number[], name: string): Embeddings {
  // Compared as text: 5,3 against 5,4 fails before anything is saved.
  if (String(answer.shape) === String(shape)) return answer;
  throw new Error(`The embedding model returned unexpected ${name}: ${answer.shape.join(' × ')}.`);
}

/** Tells one list of keywords, and how their texts are cut, from another. */
function sourceHash(keywords: readonly string[], maxLength: number | undefined): string {
  // The length goes into the hash only where one is given; without it the hash is that of the bare
  // list.
  const lines = maxLength ? [...keywords, `max-length:${maxLength}`] : keywords;
  return createHash('sha256').update(lines.join('\n')).digest('hex');
}
