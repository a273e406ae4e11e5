/*
 * These tests build, stop, resume and search the embedding cache with a small counting model in
 * place of the real one. Each keyword's number becomes an angle, so it is known beforehand which
 * words lie near each other. The model notes every text it is given, which shows what was made
 * anew and what came from the file. Several caches are opened in turn on one file, since what they
 * hand on to each other lies there.
 */
import { copyFileSync } from 'node:fs';
import { join } from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';
import Database from 'better-sqlite3';
import { describe, expect, it, onTestFinished, vi } from 'vitest';
import {
  createKeywordEmbeddingCache,
  type EmbeddingCacheOptions,
  type KeywordEmbeddingCache,
} from './embedding-cache.ts';
import { temporaryFolder } from './keyword-data.fixture.ts';

/**
 * The upper end is left out: words(0, 3) gives word 000 to word 002. Thanks to the zeros, sorting
 * as text keeps the order of the numbers, so the content of each batch is known.
 */
const words = (from: number, to: number) =>
  Array.from({ length: to - from }, (_, index) => `word ${String(from + index).padStart(3, '0')}`);

/** Counts the texts that reach the model. */
function countingModel(width = 4) {
  const embedded: string[] = [];
  const load = vi.fn(async () => async (texts: readonly string[]) => {
    embedded.push(...texts);
    await nextTurn();
    return {
      shape: [texts.length, width],
      vectors: texts.map((text) => {
        // Word 100 gets the angle 1.00 and word 099 gets 0.99; their product is the cosine of the
        // difference, 0.01. A text without a number gets the angle 0.
        const number = Number(text.match(/\d+/)?.[0] ?? 0) / 100;
        return Float32Array.of(Math.cos(number), Math.sin(number), 0, 0);
      }),
    };
  });
  return { embedded, load };
}

const folder = () => join(temporaryFolder(), 'cache', 'vectors.sqlite');

function open(databasePath: string, loadModel: EmbeddingCacheOptions['loadModel'], keywords: string[], more = {}) {
  // The folder of the file need not exist yet, as the store makes it.
  const options = { databasePath, modelPath: '/model', keywords, dimensions: 4, maxLength: 128, ...more };
  const cache = createKeywordEmbeddingCache({ ...options, ...(loadModel && { loadModel }) });
  // Some tests close the cache themselves; closing a second time does no harm.
  onTestFinished(cache.close);
  return cache;
}

async function run(cache: KeywordEmbeddingCache) {
  const seen: [string, number][] = [];
  for await (const { phase, completed } of cache.build()) seen.push([phase, completed]);
  return seen;
}

describe('building', () => {
  it('reports at the start, after every fourth batch and at the end', async () => {
    const { load } = countingModel();
    const cache = open(folder(), load, words(0, 300));
    expect(cache.getStatus()).toMatchObject({ phase: 'idle', completed: 0, total: 300, percent: 0 });
    // 300 keywords make seven batches, numbered 0 to 6: six of 48 and one of 12. Reports follow
    // batch 0 (48), batch 4 (240) and the last one (300).
    expect(await run(cache)).toEqual([
      ['loading-model', 0],
      ['embedding', 0],
      ['embedding', 48],
      ['embedding', 240],
      ['embedding', 300],
      ['ready', 300],
    ]);
    expect(cache.getStatus()).toMatchObject({ phase: 'ready', percent: 100 });
    expect(await run(cache)).toEqual([['ready', 300]]);
  });

  it('goes on where it was stopped, and makes only what a new list of keywords adds', async () => {
    const file = folder();
    const first = countingModel();
    const stopped = open(file, first.load, words(0, 300));
    const steps = stopped.build();
    // Three steps give the two reports at 0 and the one at 48, then the generator rests with one
    // batch saved. Its build still counts as running, so suggesting is refused.
    for (let step = 0; step < 3; step++) await steps.next();
    await expect(stopped.suggest('word')).rejects.toThrow('Keyword suggestions are not ready');

    const second = countingModel();
    const resumed = open(file, second.load, words(0, 300));
    expect(resumed.getStatus()).toMatchObject({ phase: 'idle', completed: 48, percent: 16 });
    await run(resumed);
    expect(second.embedded).toEqual(words(48, 300));

    const third = countingModel();
    // The list moves on by ten: words 0 to 9 are dropped, 290 vectors stay and ten are made.
    const changed = open(file, third.load, words(10, 310));
    await run(changed);
    expect(third.embedded).toEqual(words(300, 310));
    expect(changed.getStatus()).toMatchObject({ phase: 'ready', completed: 300 });

    const otherModel = countingModel();
    // Vectors for these ten words are in the file, but they come from another revision and none
    // may stay.
    await run(open(file, otherModel.load, words(10, 20), { modelRevision: 'another' }));
    expect(otherModel.embedded).toEqual(words(10, 20));
  });

  it('tells what stopped it, and keeps what it has', async () => {
    const file = folder();
    // The model claims a width of 3 where the cache wants 4.
    const cache = open(file, countingModel(3).load, words(0, 5));
    const seen: unknown[] = [];
    const building = (async () => {
      for await (const status of cache.build()) seen.push(status);
    })();
    const message = 'The embedding model returned unexpected dimensions: 5 × 3.';
    await expect(building).rejects.toThrow(message);
    expect(seen.at(-1)).toMatchObject({ phase: 'error', completed: 0, error: message });
    // The status now comes from the file, which keeps no message, so a general text takes the
    // place of the real one.
    expect(cache.getStatus()).toMatchObject({
      phase: 'error',
      error: 'The previous build stopped. Retry to continue.',
    });
    await run(open(file, countingModel().load, words(0, 5)));
    // The first cache sees what the second one built, because it reads the shared file again.
    expect(cache.getStatus().phase).toBe('ready');
  });

  it('starts anew where the file is damaged', async () => {
    const file = folder();
    open(file, countingModel().load, words(0, 5)).close();
    copyFileSync('package.json', file);
    expect(await run(open(file, countingModel().load, words(0, 5)))).toContainEqual(['ready', 5]);
  });
});

describe('a prepared file', () => {
  const prepared = async () => {
    const seedPath = folder();
    const cache = open(seedPath, countingModel().load, words(0, 60));
    await run(cache);
    // Closing brings the log into the main file, which is the only one that a seed is copied from.
    cache.close();
    return seedPath;
  };
  const change = (file: string, sql: string) => {
    const database = new Database(file);
    database.exec(sql);
    database.close();
  };

  it('takes the place of a build, in a new file as in an old one', async () => {
    const seedPath = await prepared();
    const file = folder();
    const { load } = countingModel();
    // The first round copies the prepared file. The second has another list, for which the
    // prepared file does not count. Its file is then marked as unfinished, so that the third round
    // has to import the rows into a file that exists.
    for (const keywords of [words(0, 60), words(0, 3), words(0, 60)]) {
      const cache = open(file, load, keywords, { seedPath });
      expect(cache.getStatus().phase).toBe(keywords.length === 60 ? 'ready' : 'idle');
      cache.close();
      if (keywords.length === 3) change(file, "UPDATE cache_info SET status = 'building'");
    }
    expect(load).not.toHaveBeenCalled();
  });

  // Each case breaks one of the three conditions: the same source, the full count, and the status
  // ready.
  it.each([
    ['of another list', "UPDATE cache_info SET source_hash = 'x'"],
    ['with a vector missing', "DELETE FROM keyword_embeddings WHERE keyword = 'word 007'"],
    ['not complete', "UPDATE cache_info SET status = 'building'"],
  ])('%s is left alone', async (_, sql) => {
    const seedPath = await prepared();
    change(seedPath, sql);
    const cache = open(folder(), countingModel().load, words(0, 60), { seedPath });
    expect(cache.getStatus()).toMatchObject({ phase: 'idle', completed: 0 });
  });
});

it('suggests what lies nearest, without what the photo has already', async () => {
  const cache = open(folder(), countingModel().load, words(0, 200));
  await run(cache);
  // The limit of 80 is cut to 50, and the excluded words count in spite of capitals and spaces.
  const suggested = await cache.suggest(' Word 100 ', ['WORD 100 ', 'word 101'], 80);
  expect(suggested).toHaveLength(50);
  expect(suggested[0]).toEqual({ keyword: 'word 099', score: expect.closeTo(Math.cos(0.01), 5) });
  expect(suggested.map(({ keyword }) => keyword)).not.toContain('word 101');
  // A limit of 0 falls back to 12.
  expect(await cache.suggest('x', [], 0)).toHaveLength(12);
  expect(await cache.suggest(' ')).toEqual([]);
});
