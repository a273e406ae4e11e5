/*
 * Drives `createMetadataSync` through a fake bridge, with saves whose answers the tests release by
 * hand. `setUp` subscribes one listener that collects what is delivered, and `tell` plays an
 * update coming in from the bridge. The order of `tell` and the save's answer decides each case:
 * what arrives in between is held for its path and judged by revision once no save is pending.
 */
import { expect, test, vi } from 'vitest';
import type { MetadataUpdate } from '../../shared/records/asset.ts';
import { createMetadataSync } from './metadata-sync.ts';

const asset = { path: '/a.jpg' };
const update = (revision: number, title = ''): MetadataUpdate => ({ path: asset.path, metadata: { title }, revision });

function laterAnswer<Value>() {
  let resolve: (value: Value) => void = () => {};
  let reject: (error: Error) => void = () => {};
  const promise = new Promise<Value>((...functions) => {
    [resolve, reject] = functions;
  });
  return { promise, resolve: (value: Value) => resolve(value), reject: (error: Error) => reject(error) };
}

function setUp() {
  let tell: (update: MetadataUpdate) => void = () => {};
  const unsubscribe = vi.fn();
  const onMetadataUpdated = vi.fn((listener: typeof tell) => {
    tell = listener;
    return unsubscribe;
  });
  const sync = createMetadataSync({ onMetadataUpdated });
  const seen: MetadataUpdate[] = [];
  const end = sync.subscribe((received) => seen.push(received));
  // `tell` is wrapped because the variable is set only when `subscribe` reaches the bridge, and
  // again on a later subscription.
  return { sync, seen, end, unsubscribe, onMetadataUpdated, tell: (received: MetadataUpdate) => tell(received) };
}

test('updates wait for this window’s save; older ones than the save are dropped', async () => {
  const { sync, seen, tell } = setUp();
  const first = laterAnswer<{ revision: number }>();
  // `save` counts itself as pending before its first await, so the update told next is already
  // held.
  const save = sync.save(asset, () => first.promise);
  tell(update(4, 'older, from the other window'));
  // The save lifts the known revision to 5, so the held 4 is dropped on release.
  first.resolve({ revision: 5 });
  await save;
  expect(seen).toEqual([]);

  const second = laterAnswer<{ revision: number }>();
  const next = sync.save(asset, () => second.promise);
  tell(update(6));
  // Only the highest held revision is kept: 7 replaces 6, and the listener hears once.
  tell(update(7, 'later, from the other window'));
  expect(seen).toEqual([]);
  second.resolve({ revision: 6 });
  await next;
  expect(seen).toEqual([update(7, 'later, from the other window')]);

  // 7 was delivered already and 6 is below the known revision, so neither gets through.
  tell(update(7));
  tell(update(6));
  expect(seen).toHaveLength(1);
});

test('of two overlapping saves the earlier one is superseded, and updates wait for both', async () => {
  const { sync, seen, tell } = setUp();
  const answers = [laterAnswer<object>(), laterAnswer<object>()];
  const saves = answers.map((answer) => sync.save(asset, () => answer.promise));
  tell(update(2));
  // This was request 1 and the latest is 2, hence superseded. One save is still pending, so the
  // update stays held.
  answers[0]?.resolve({ ok: true, revision: 1 });
  expect(await saves[0]).toEqual({ ok: true, revision: 1, superseded: true });
  expect(seen).toEqual([]);
  answers[1]?.resolve({ ok: true, revision: 2 });
  expect(await saves[1]).toEqual({ ok: true, revision: 2 });
  expect(seen).toEqual([update(2)]);
});

test('a failed save releases what was held: the newest delivery, without its older metadata', async () => {
  const { sync, seen, tell } = setUp();
  const answer = laterAnswer<boolean>();
  const save = sync.save(asset, () => answer.promise);
  // Without a revision only the delivery part is held, and the later one replaces the earlier.
  tell({ path: asset.path, metadata: { title: 'old' }, delivery: { agencies: { Pond5: 'In queue' } } });
  tell({ path: asset.path, metadata: { title: 'old' }, delivery: { agencies: { Pond5: 'Uploaded' } } });
  answer.reject(new Error('disk full'));

  await expect(save).rejects.toThrow('disk full');
  expect(seen).toEqual([{ path: asset.path, delivery: { agencies: { Pond5: 'Uploaded' } } }]);
});

test('the bridge is subscribed to once, while anybody listens', () => {
  const { sync, end, unsubscribe, onMetadataUpdated } = setUp();
  const endSecond = sync.subscribe(() => {});
  end();
  expect(unsubscribe).not.toHaveBeenCalled();
  endSecond();
  // Ending twice is harmless: the listener is already gone from the set, so the bridge is not left
  // a second time.
  endSecond();
  expect(unsubscribe).toHaveBeenCalledOnce();
  sync.subscribe(() => {});
  expect(onMetadataUpdated).toHaveBeenCalledTimes(2);
});
