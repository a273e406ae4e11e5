import { ui } from '../../../../shared/ui.ts';
import { element } from '../../../runtime/elements.ts';

const SMALLEST = 0.1;
const LARGEST = 8;
const BUTTON_STEP = 1.25;
const WHEEL_STEP = 1.1;
const SAME_SCALE = 0.001;

/** Fits an image into its area until the user zooms; scale 1 is one image pixel for one of the page's. */
export function createImageZoom(dialog: HTMLElement, media: HTMLElement, image: HTMLImageElement) {
  let scale = 1;
  let fitScale = 1;
  const level = element('output', { className: 'zoom-level', 'aria-live': 'polite' }, '100%');

  function show(): void {
    if (!image.naturalWidth || !image.naturalHeight) return;
    image.style.width = `${image.naturalWidth * scale}px`;
    image.style.height = `${image.naturalHeight * scale}px`;
    level.textContent = `${Math.round(scale * 100)}%`;
    dialog.classList.toggle('zoomed', Math.abs(scale - fitScale) > SAME_SCALE);
  }

  function fitToArea(): void {
    const { naturalWidth, naturalHeight } = image;
    const { clientWidth, clientHeight } = media;
    if (!image.isConnected || dialog.classList.contains('zoomed')) return;
    if (!naturalWidth || !naturalHeight || !clientWidth || !clientHeight) return;
    fitScale = Math.min(clientWidth / naturalWidth, clientHeight / naturalHeight);
    scale = fitScale;
    show();
  }

  /** The point of the picture at these window coordinates stays where it is. */
  function zoomTo(wanted: number, x = centreOf(media).x, y = centreOf(media).y): void {
    const before = image.getBoundingClientRect();
    const [across, down] = [(x - before.left) / before.width, (y - before.top) / before.height];
    // A panorama or an icon may have been fitted beyond the usual limits.
    scale = Math.min(Math.max(LARGEST, fitScale), Math.max(Math.min(SMALLEST, fitScale), wanted));
    show();
    const after = image.getBoundingClientRect();
    media.scrollBy(after.left + across * after.width - x, after.top + down * after.height - y);
  }

  function wheel(event: WheelEvent): void {
    if (!event.ctrlKey && !event.metaKey) return;
    event.preventDefault();
    zoomTo(event.deltaY < 0 ? scale * WHEEL_STEP : scale / WHEEL_STEP, event.clientX, event.clientY);
  }

  const controls = element(
    'div',
    { className: 'zoom-controls' },
    zoomButton('−', () => zoomTo(scale / BUTTON_STEP), ui('Zoom out')),
    level,
    zoomButton('+', () => zoomTo(scale * BUTTON_STEP), ui('Zoom in')),
    zoomButton(ui('Fit'), () => {
      dialog.classList.remove('zoomed');
      fitToArea();
    }),
  );
  image.addEventListener('load', fitToArea);
  media.addEventListener('wheel', wheel, { passive: false });
  const observer = new ResizeObserver(fitToArea);
  observer.observe(media);
  return { controls, observer };
}

function zoomButton(text: string, press: () => void, label?: string): HTMLElement {
  const button = element('button', { type: 'button', className: 'button quiet' }, text);
  if (label) button.setAttribute('aria-label', label);
  button.addEventListener('click', press);
  return button;
}

function centreOf(media: HTMLElement): { x: number; y: number } {
  const { left, top, width, height } = media.getBoundingClientRect();
  return { x: left + width / 2, y: top + height / 2 };
}
