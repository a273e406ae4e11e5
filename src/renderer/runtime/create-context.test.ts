// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import type { WorkspaceApi } from '../../shared/bridge/workspace.ts';
import type { AssetRecord } from '../../shared/records/asset.ts';
import { createRendererContext } from './create-context.ts';

const asset = { path: '/a.jpg' } as AssetRecord;

test('subscriptions end with the page, each once, and a failing one does not keep the others', () => {
  const ends = [vi.fn(), vi.fn(), vi.fn()];
  const onScanCount = vi.fn(() => ends[onScanCount.mock.calls.length - 1] ?? (() => {}));
  const errors = vi.spyOn(console, 'error').mockImplementation(() => {});
  const context = createRendererContext({ onScanCount } as unknown as WorkspaceApi);
  const endFirst = context.api.onScanCount(() => {});
  context.api.onScanCount(() => {});
  endFirst();
  ends[1]?.mockImplementation(() => {
    throw new Error('gone');
  });

  window.dispatchEvent(new Event('beforeunload'));
  context.dispose();
  context.api.onScanCount(() => {})();

  expect(ends.map((end) => end.mock.calls.length)).toEqual([1, 1, 1]);
  expect(errors).toHaveBeenCalledOnce();
  errors.mockRestore();
});

test('only state saves that are announced with a revision are put in order with metadata saves', async () => {
  const answers: ((value: unknown) => void)[] = [];
  const answer = () => new Promise((resolve) => answers.push(resolve));
  let tell: (update: object) => void = () => {};
  const bridge = {
    saveAssetMetadata: vi.fn(answer),
    saveAssetState: vi.fn(answer),
    onMetadataUpdated: (listener: typeof tell) => {
      tell = listener;
      return () => {};
    },
  };
  const { api } = createRendererContext(bridge as unknown as WorkspaceApi);
  const seen = vi.fn();
  api.onMetadataUpdated(seen);

  void api.saveAssetState(asset, { preserveMetadataKeys: [] });
  tell({ path: asset.path, revision: 1 });
  expect(seen).toHaveBeenCalledOnce();

  const save = api.saveAssetState(asset, { preserveMetadataKeys: ['keywords'] });
  tell({ path: asset.path, revision: 2 });
  expect(seen).toHaveBeenCalledOnce();
  answers[1]?.(true);
  expect(await save).toBe(true);
  expect(seen).toHaveBeenCalledTimes(2);
});
