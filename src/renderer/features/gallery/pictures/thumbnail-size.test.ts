// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { createThumbnailSizeRange, thumbnailMaximum } from './thumbnail-size.ts';

// 1229 / 30 is 40.97, cut to 40 and so 400; 600 gives 200, lifted to 270, and 3000 gives 1000,
// held at 800.
test.each([
  [600, 270],
  [1200, 400],
  [1229, 400],
  [3000, 800],
])('A gallery of %i px offers thumbnails of up to %i px', (width, maximum) => {
  expect(thumbnailMaximum(width)).toBe(maximum);
});

test('The chosen size returns as soon as there is room for it', () => {
  let resize = () => {};
  vi.stubGlobal(
    'ResizeObserver',
    class {
      constructor(tell: () => void) {
        // Hands the observer's callback to the test, which calls it after each change of width.
        resize = tell;
      }
      observe() {}
    },
  );
  document.body.innerHTML = '<input type="range" min="130" max="800" value="500"><div></div>';
  const control = document.querySelector('input') as HTMLInputElement;
  const grid = document.querySelector('div') as HTMLElement;
  const onResize = vi.fn();
  const widen = (width: number) => {
    Object.defineProperty(grid, 'clientWidth', { value: width, configurable: true });
    resize();
    return [control.value, control.max, grid.style.getPropertyValue('--thumb-size')];
  };
  Object.defineProperty(grid, 'clientWidth', { value: 1200, configurable: true });
  const setSize = createThumbnailSizeRange({ control, grid, onResize });
  expect(control.value).toBe('400');
  expect(widen(1230)).toEqual(['410', '410', '410px']);
  // Another page is shown in place of the gallery.
  expect(widen(0)).toEqual(['410', '410', '410px']);
  // Only the step from 400 to 410 counts; a width of 0 leaves the maximum and the size as they
  // were.
  expect(onResize).toHaveBeenCalledTimes(1);
  expect(widen(1500)[0]).toBe('500');
  expect(widen(2000)[0]).toBe('500');
  expect(onResize).toHaveBeenCalledTimes(2);

  setSize(600);
  // 1500 px allow 500 and 1900 px allow 630, so the chosen 600 gives way and then returns.
  expect([control.value, widen(1500)[0], widen(1900)[0]]).toEqual(['600', '500', '600']);
  control.value = '300';
  // Makes 300 the chosen size, so the wider grid does not bring back 600.
  control.dispatchEvent(new Event('input'));
  expect(widen(2100)[0]).toBe('300');
});
