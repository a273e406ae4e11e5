// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import type { WorkspaceApi } from '../../shared/bridge/workspace.ts';
import { createRendererContext } from './create-context.ts';

test('subscriptions end with the page, each once, and a failing one does not keep the others', () => {
  const ends = [vi.fn(), vi.fn(), vi.fn()];
  // The running call is already counted, so the first subscription receives `ends[0]`.
  const onScanCount = vi.fn(() => ends[onScanCount.mock.calls.length - 1] ?? (() => {}));
  const errors = vi.spyOn(console, 'error').mockImplementation(() => {});
  const context = createRendererContext({ onScanCount } as unknown as WorkspaceApi);
  const endFirst = context.api.onScanCount(() => {});
  context.api.onScanCount(() => {});
  // Ended by hand, this one must not be ended again with the page.
  endFirst();
  ends[1]?.mockImplementation(() => {
    throw new Error('gone');
  });

  window.dispatchEvent(new Event('beforeunload'));
  // A second end, after that of `beforeunload`, must repeat nothing.
  context.dispose();
  // The third subscription comes after the end, and its own end still runs just once.
  context.api.onScanCount(() => {})();

  expect(ends.map((end) => end.mock.calls.length)).toEqual([1, 1, 1]);
  // The one error reported is the `gone` thrown above.
  expect(errors).toHaveBeenCalledOnce();
  errors.mockRestore();
});
