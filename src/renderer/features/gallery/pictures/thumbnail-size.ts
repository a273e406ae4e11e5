const SMALLEST_MAXIMUM = 270;
const LARGEST_MAXIMUM = 800;

/** The largest size that a gallery of this width offers: three cards side by side, in steps of 10. */
export function thumbnailMaximum(galleryWidth: number): number {
  return Math.min(LARGEST_MAXIMUM, Math.max(SMALLEST_MAXIMUM, Math.floor(galleryWidth / 30) * 10));
}

interface ThumbnailSizeRange {
  control: HTMLInputElement;
  grid: HTMLElement;
  /** After another width has changed the size. */
  onResize(): void;
}

/**
 * Keeps the slider within what the gallery's width allows, and the size that the user chose for when there
 * is room again. Answers what sets that size.
 */
export function createThumbnailSizeRange({ control, grid, onResize }: ThumbnailSizeRange): (size: number) => void {
  let preferred = Number(control.value);
  let applied = preferred;

  function apply(): boolean {
    if (grid.clientWidth > 0) control.max = String(thumbnailMaximum(grid.clientWidth));
    const size = Math.min(preferred, Number(control.max));
    const isChanged = size !== applied;
    applied = size;
    control.value = String(size);
    grid.style.setProperty('--thumb-size', `${size}px`);
    return isChanged;
  }

  control.addEventListener('input', () => {
    preferred = Number(control.value);
    applied = preferred;
  });
  apply();
  new ResizeObserver(() => {
    if (apply()) onResize();
  }).observe(grid);
  return (size) => {
    preferred = size;
    apply();
  };
}
