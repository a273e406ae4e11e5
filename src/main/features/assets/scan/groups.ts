/** Files of one display batch, of one ExifTool run and of one library commit. */
export const SCAN_BATCH_SIZE = 24;
/** Files whose details are read at once. */
export const DETAIL_GROUP_SIZE = 8;

export function groupsOf<Item>(size: number, items: readonly Item[]): Item[][] {
  return Array.from({ length: Math.ceil(items.length / size) }, (_, index) =>
    items.slice(index * size, (index + 1) * size),
  );
}

/** Lets other requests be served between two batches. */
export const yieldToOthers = (): Promise<void> => new Promise((resolve) => setImmediate(resolve));
