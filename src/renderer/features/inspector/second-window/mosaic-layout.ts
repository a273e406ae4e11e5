/** No tile is smaller. */
const SMALLEST_TILE = 72;

interface MosaicLayout {
  /** How many assets get a tile; the others are counted in one more. */
  shown: number;
  /** The number of tiles in each row. */
  rows: number[];
}

/** Divides an area among so many assets, with tiles as near to squares as they get. */
export function mosaicLayout({ width, height }: { width: number; height: number }, assets: number): MosaicLayout {
  const mostColumns = Math.max(1, Math.floor(width / SMALLEST_TILE));
  const mostRows = Math.max(1, Math.floor(height / SMALLEST_TILE));
  const capacity = mostColumns * mostRows;
  const shown = assets > capacity ? capacity - 1 : assets;
  const tiles = Math.min(assets, capacity);

  let best = { rows: 1, score: Number.POSITIVE_INFINITY };
  for (let rows = 1; rows <= Math.min(mostRows, tiles); rows += 1) {
    const columns = Math.ceil(tiles / rows);
    const score = Math.abs(Math.log(((width / height) * rows) / columns));
    if (columns <= mostColumns && score < best.score) best = { rows, score };
  }
  const rows = Array.from(
    { length: best.rows },
    (_, row) => Math.floor(tiles / best.rows) + Number(row < tiles % best.rows),
  );
  return { shown, rows };
}
