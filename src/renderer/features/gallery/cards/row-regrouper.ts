interface RowRegrouperOptions {
  grid: HTMLElement;
  regroup(): void;
  delay?: number;
}

/** Groups the rows anew once the grid's width has settled, but never under a playing video. */
export function createRowRegrouper({ grid, regroup, delay = 150 }: RowRegrouperOptions): () => void {
  let timer: ReturnType<typeof setTimeout> | null = null;

  function regroupIfNeeded(): void {
    timer = null;
    const width = Number(grid.dataset.groupedWidth ?? Number.NaN);
    if (isVideoInUse(grid) || !grid.classList.contains('justified-grid') || Number.isNaN(width)) return;
    if (grid.clientWidth > 0 && Math.abs(grid.clientWidth - width) >= 1) regroup();
  }

  return () => {
    if (timer) clearTimeout(timer);
    timer = setTimeout(regroupIfNeeded, delay);
  };
}

function isVideoInUse(grid: HTMLElement): boolean {
  return [...grid.querySelectorAll('video')].some(
    (video) => (!video.paused && !video.ended) || video.dataset.wantsPlay === 'true',
  );
}
