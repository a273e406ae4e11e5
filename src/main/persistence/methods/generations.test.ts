/*
 * Checks that pending and recorded generations keep pointing at the right file when assets move,
 * and that each is counted once. The helpers reduce the library to operation and path pairs and to
 * the paths of the history. Each test opens a fresh test library.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { assetAt } from '../../../shared/records/asset.fixture.ts';
import { openTestLibrary } from '../library.fixture.ts';

let test: ReturnType<typeof openTestLibrary>;

beforeEach(() => {
  test = openTestLibrary();
});
afterEach(() => test.close());

const places = () => Object.fromEntries(test.library.getPendingGenerations());
const history = () => test.library.getAiGenerationHistory().map(({ assetPath }) => assetPath);

it('a generation follows its file, also one that a scan has found at another place', () => {
  const { library } = test;
  library.registerAssets([assetAt('/a.jpg'), assetAt('/b.jpg'), assetAt('/new/a.jpg')]);
  // The original path doubles as the operation id, so the expected map shows where each file went.
  for (const path of ['/a.jpg', '/b.jpg']) {
    library.notePendingGeneration(path, path);
    library.recordAiGeneration({ assetPath: path }, path);
  }
  library.reconcileAssetPath('/a.jpg', assetAt('/new/a.jpg'), {}, undefined, 'f'.repeat(64));
  library.moveAssets([{ from: '/b.jpg', to: '/c.jpg' }]);
  expect(places()).toEqual({ '/a.jpg': '/new/a.jpg', '/b.jpg': '/c.jpg' });
  expect(history().sort()).toEqual(['/c.jpg', '/new/a.jpg']);
});

it('a file that takes the place of a deleted one does not take over its generation', () => {
  const { library } = test;
  library.registerAssets([assetAt('/b.jpg')]);
  library.notePendingGeneration('deleted', '/a.jpg');
  library.moveAssets([{ from: '/b.jpg', to: '/a.jpg' }]);
  // The operation stays pending, but its place is emptied and does not pass to the file moved
  // there.
  expect(places()).toEqual({ deleted: '' });
});

it('a generation recorded again has one row, and all of them count', () => {
  const { library } = test;
  library.notePendingGeneration('one', '/a.jpg');
  // Both calls name the pending operation, so the second returns the first id. The record without
  // an operation adds a second row, whose null credits leave the sum at 1.5.
  const ids = [1, 2].map(() => library.recordAiGeneration({ credits: 1.5 }, 'one'));
  library.recordAiGeneration({ credits: null });
  expect(ids[0]).toBe(ids[1]);
  expect(library.getAiGenerationTotals()).toEqual({ count: 2, credits: 1.5 });

  // As an older program leaves a library that was never counted.
  test.db.exec('DROP TABLE ai_generation_totals; DROP TRIGGER count_ai_generation; DROP TRIGGER uncount_ai_generation');
  // Reopening has to restore the totals from the existing rows: 2 + 1 gives 3, and 1.5 + 2 gives
  // 3.5.
  test.reopen();
  test.library.recordAiGeneration({ credits: 2 });
  expect(test.library.getAiGenerationTotals()).toEqual({ count: 3, credits: 3.5 });
});
