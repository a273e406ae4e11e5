const SLICE_MS = 6;
const FIRST_SLICE = 40;

/**
 * Works through many items without holding up the page: a screen full at once, the others a few
 * milliseconds in each frame. A new list takes the place of what is left of the last one.
 */
export function createSlicedWork<Item>(work: (item: Item) => void) {
  let waiting: Item[] = [];
  let frame: number | null = null;

  function runSlice(minimum: number): void {
    const end = performance.now() + SLICE_MS;
    let done = 0;
    for (const item of waiting) {
      if (done >= minimum && performance.now() >= end) break;
      work(item);
      done += 1;
    }
    waiting = waiting.slice(done);
    frame = waiting.length > 0 ? requestAnimationFrame(() => runSlice(1)) : null;
  }

  return {
    replace(items: Item[]): void {
      if (frame !== null) cancelAnimationFrame(frame);
      waiting = items;
      runSlice(FIRST_SLICE);
    },
  };
}
