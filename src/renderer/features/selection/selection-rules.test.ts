/*
 * Runs two tables of cases, one through `select` and one through `toggleTouched`, and compares the
 * whole outcome of each call. Sets are spread into arrays first, so the order in which assets were
 * added counts as well as which ones are selected. That order matters because the rules fall back
 * on the last added asset when the active one goes.
 */
import { expect, test } from 'vitest';
import type { AssetIndex } from '../../runtime/keys.ts';
import { select, toggleTouched } from './selection-rules.ts';

/**
 * Only a cast, so that the tables can hold bare numbers.
 */
const places = (...list: number[]) => list as AssetIndex[];
const SHIFT = { shiftKey: true, metaKey: false, ctrlKey: false };
const CTRL = { shiftKey: false, metaKey: false, ctrlKey: true };
const BOTH = { shiftKey: true, metaKey: true, ctrlKey: false };

// `undefined` in the keys column makes `select` use its default, a click without modifiers. The
// added order shows in the row with [9, 2] and a Shift click on 4: the range from anchor 2 is 2,
// 3, 4, and since 2 is already a member only 3 and 4 go to the end.
test.each([
  // selected in this order, active, anchor, click, with → selected, active, anchor
  ['a plain click', [2, 4], 4, 2, 7, undefined, [7], 7, 7],
  ['Ctrl adds', [2], 2, 2, 5, CTRL, [2, 5], 5, 5],
  ['Ctrl removes; the last added becomes active', [2, 5, 3], 3, 3, 3, CTRL, [2, 5], 5, 3],
  ['Ctrl keeps the only one', [2], 2, 7, 2, CTRL, [2], 2, 2],
  ['Shift adds the way from the anchor, forwards', [9, 2], 2, 2, 4, SHIFT, [9, 2, 3, 4], 4, 2],
  ['and backwards', [4], 4, 4, 2, SHIFT, [4, 3, 2], 2, 4],
  ['Shift counts before Command', [4], 4, 4, 2, BOTH, [4, 3, 2], 2, 4],
  ['Shift removes a member', [1, 2, 3], 3, 1, 2, SHIFT, [1, 3], 3, 1],
  ['and moves the anchor that it removes', [1, 2, 3], 3, 3, 3, SHIFT, [1, 2], 2, 2],
  ['Shift from an anchor that is not drawn', [50], 50, 50, 3, SHIFT, [50, 3], 3, 50],
])('%s', (_, selected, active, anchor, clicked, keys, ...expected) => {
  const [index, from, click] = places(active, anchor, clicked) as [AssetIndex, AssetIndex, AssetIndex];
  const current = { index, anchor: from, indexes: new Set(places(...selected)) };
  // Ten drawn assets, 0 to 9. The anchor 50 is not among them, so its lookup gives -1 and the
  // range shrinks to the clicked asset.
  const drawn = () => places(0, 1, 2, 3, 4, 5, 6, 7, 8, 9);
  const chosen = select(current, click, keys, drawn);
  expect([[...chosen.indexes], chosen.index, chosen.anchor]).toEqual(expected);
});

// With [3, 4] selected and both touched, both are taken out and the last touched, 4, is put back.
// With only [4] selected, touching it does not take it out, because removal needs a base of at
// least two.
test.each([
  // selected before, active before, touched → selected, active
  ['adds to one', [3], 3, [4, 5], [3, 4, 5], 5],
  ['keeps the only one that it touches', [4], 4, [4, 5], [4, 5], 5],
  ['takes members of several out', [3, 4, 5], 3, [4, 5, 6], [3, 6], 6],
  ['leaves the active one, when all it touches is taken out', [3, 4, 5], 3, [5], [3, 4], 3],
  ['takes the last added, when the active one is taken out', [3, 4, 5], 5, [5], [3, 4], 4],
  ['never leaves nothing', [3, 4], 3, [3, 4], [4], 4],
  ['touches nothing', [3, 4], 3, [], [3, 4], 3],
])('A rubber band %s', (_, selected, active, touched, ...expected) => {
  const [previous] = places(active) as [AssetIndex];
  const { indexes, index } = toggleTouched(new Set(places(...selected)), places(...touched), previous);
  expect([[...indexes], index]).toEqual(expected);
});
